/*
 * Shows the preview of an agent's stored key, the form for entering one, or neither. Both depend
 * on the page's store: `keys` holds the preview and `keyFormAgent` names the agent whose form is
 * open. The form keeps its draft, its error and its saving state to itself and hands the trimmed
 * key to `saveKey`, which reloads the keys and closes the form when it succeeds.
 */
import { type FormEvent, useEffect, useRef, useState } from "react";
import { localAgentCatalog } from "../../../shared/system/local-agent-catalog.ts";
import { Button } from "../../base/controls/button.tsx";
import { KeyIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { keepFocusNearby } from "../keep-focus-nearby.ts";
import { FinePrint } from "../lists/list-page.tsx";
import type { AgentProps } from "./agent-dialogs.tsx";
import styles from "./local-agents.module.css";

/** The stored key of an agent, or the form in which one is entered. */
export function AgentKey({ page, agent }: AgentProps) {
  const { t } = useLocale();
  const { name, vendor } = localAgentCatalog[agent];
  const preview = useStore(page.store, ({ keys }) => keys[agent]?.preview);
  // The store names a single agent, so opening the form of one card closes that of another.
  const isFormOpen = useStore(page.store, ({ keyFormAgent }) => keyFormAgent === agent);
  return (
    <>
      {preview && (
        <div className={styles.line}>
          <KeyIcon size={14} />
          <span className={styles.words}>{t("settings.localAgents.apiKey.set", { preview, vendor })}</span>
          <Button
            isSmall
            aria-label={t("settings.localAgents.apiKey.removeAria", { agent: name })}
            onClick={() => page.store.set({ dialog: { kind: "remove-key", agent } })}
          >
            {t("settings.localAgents.apiKey.remove")}
          </Button>
        </div>
      )}
      {isFormOpen && <KeyForm page={page} agent={agent} />}
      {agent === "codex" && (preview || isFormOpen) && (
        <FinePrint>{t("settings.localAgents.apiKey.codexNote")}</FinePrint>
      )}
    </>
  );
}

function KeyForm({ page, agent }: AgentProps) {
  const { t } = useLocale();
  const { vendor } = localAgentCatalog[agent];
  // The draft lives only as long as the form is mounted: closing it discards what was typed.
  const [key, setKey] = useState("");
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string>();
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => field.current?.focus(), []);

  // A key of spaces only counts as empty. While a save runs this is false too, which prevents a
  // second one.
  const canSave = key.trim() !== "" && !isSaving;
  // The form goes away together with its focused element, which is why the change to the store is
  // wrapped.
  const close = () => keepFocusNearby(() => page.store.set({ keyFormAgent: undefined }));
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // The submit button has the same condition; this check covers a submit that reaches the form
    // without it.
    if (!canSave) return;
    setError(undefined);
    setIsSaving(true);
    // `saveKey` reports a failed call as a text and doesn't reject, so no `catch` is needed and
    // the next line still ends the saving state. On failure the form stays open with the typed
    // key; on success `keyFormAgent` has been cleared by now.
    setError(await page.saveKey(agent, key.trim()));
    setIsSaving(false);
  };
  return (
    <>
      <form
        className={styles.line}
        onSubmit={save}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          // Marks the key press as handled, so that an outer handler which checks
          // `defaultPrevented` doesn't close something as well.
          event.preventDefault();
          close();
        }}
      >
        <TextField
          ref={field}
          type="password"
          value={key}
          aria-label={t("settings.localAgents.apiKey.label", { vendor })}
          placeholder={t("settings.localAgents.apiKey.placeholder")}
          autoComplete="off"
          spellCheck={false}
          // A disabled field would lose the focus.
          readOnly={isSaving}
          className={styles.field}
          onChange={(event) => setKey(event.currentTarget.value)}
        />
        <Button type="submit" look="primary" isBusy={isSaving} disabled={!canSave}>
          {t(isSaving ? "settings.localAgents.apiKey.saving" : "settings.localAgents.apiKey.save")}
        </Button>
        <Button disabled={isSaving} onClick={close}>
          {t("wb.common.cancel")}
        </Button>
      </form>
      {error && <Notice tone="error">{error}</Notice>}
      <FinePrint>{t("settings.localAgents.apiKey.billing", { vendor })}</FinePrint>
    </>
  );
}

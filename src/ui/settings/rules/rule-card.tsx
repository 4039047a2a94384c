/*
 * Shows one rule as a card with its scope, mode, texts and controls, and writes changes made on
 * the card back. Edits to the mode, the patterns and the description go through one update call
 * followed by the parent's reload, while the switch works on a separate set of disabled keys in
 * the settings. The inline text fields hold a draft of their own and hand it over when editing
 * ends.
 */
import { useState } from "react";
import { ruleModeLabel } from "../../../shared/settings/rule-mode-label.ts";
import type { RuleInfo, RuleUpdate } from "../../../shared/settings/rules.ts";
import { splitGlobs } from "../../../shared/settings/split-globs.ts";
import { CodeIcon } from "../../base/controls/icons.tsx";
import { Dot, Tag } from "../../base/controls/marks.tsx";
import { Switch } from "../../base/controls/switch.tsx";
import { TextField, type TextFieldProps } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Card, CardDetail } from "../lists/card-list.tsx";
import { CardProblem } from "../lists/card-parts.tsx";
import { Choice } from "../lists/choice-field.tsx";
import { useDisabledKeys } from "../lists/use-disabled-keys.ts";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";
import { ruleModeOptions } from "./rule-mode-options.ts";

/**
 * The values complete the "settings.rules.scope" text keys, so legacy_project reads
 * "settings.rules.scopeInstructions". A value changed here needs a text under the matching key.
 */
const scopeNames = {
  project: "Project",
  global: "Global",
  cursor: "Cursor",
  legacy_project: "Instructions",
} as const;

export function RuleCard({ rule, onUpdated }: { readonly rule: RuleInfo; onUpdated(): Promise<void> }) {
  const { t } = useLocale();
  const { toast, openFile } = useSettings();
  const { isDisabled, setEnabled } = useDisabledKeys("disabledRules");
  const { key, name, mode, description, projectPath, filePath, readOnly, disabledInFile, warning } = rule;
  // A rule that its own file disables shows as off whatever the settings hold. Its switch is
  // locked too, because the switch changes only the settings key and could not turn such a rule
  // on.
  const isEnabled = !disabledInFile && !isDisabled(key);
  // This text is shown on the card and is also what the pattern field compares with. That field
  // splits and joins the typed text with the same separator first, so input that gives the same
  // patterns causes no write.
  const globsText = rule.globs.join(", ");

  // Sends just the given change along with the rule's key. After a refusal nothing is reloaded,
  // and a text field keeps what was typed because its saved value has not changed.
  const update = async (change: Pick<RuleUpdate, "mode" | "globs" | "description">) => {
    const answer = await window.orvane.rulesUpdate({ key, projectPath, ...change });
    if (!answer.ok) return toast("error", answer.error);
    await onUpdated();
    toast("ok", t("settings.rules.updatedToast", { name }));
  };
  const open = async (path: string) => {
    // The added slash keeps out folders that merely begin alike: with the project /a/app, the file
    // /a/app/docs/x.md opens as docs/x.md, while /a/app-old/x.md goes on to openTarget with its
    // full path.
    if (projectPath && path.startsWith(`${projectPath}/`))
      return openFile(projectPath, path.slice(projectPath.length + 1));
    const answer = await window.orvane.openTarget(path);
    if (!answer.ok) throw new Error(answer.error);
  };

  return (
    <Card
      icon={<Dot state={isEnabled ? "on" : "off"} />}
      title={<bdi>@{name}</bdi>}
      isDimmed={!isEnabled}
      badges={
        <>
          <Tag>{t(`settings.rules.scope${scopeNames[rule.scope]}`)}</Tag>
          <Tag>{ruleModeLabel(mode)}</Tag>
        </>
      }
      details={
        <>
          {description && <CardDetail>{description}</CardDetail>}
          {globsText && (
            <CardDetail>
              {t("settings.rules.matchPatternPrefix")} <code dir="ltr">{globsText}</code>
            </CardDetail>
          )}
          {warning && <CardProblem tone="warning">{warning}</CardProblem>}
        </>
      }
      actions={
        <>
          {!readOnly && (
            <Choice
              look="chip"
              label={t("settings.rules.ruleApplyModeAria", { name })}
              align="right"
              value={mode}
              options={ruleModeOptions()}
              onChange={(chosen) => void (chosen !== mode && update({ mode: chosen }))}
            />
          )}
          {filePath && (
            <ActionButton
              look="quiet"
              icon={<CodeIcon size={13} />}
              title={filePath}
              action={() => open(filePath)}
            >
              {t("settings.rules.openInEditor")}
            </ActionButton>
          )}
          <Switch
            label={t("settings.rules.ruleEnabledAria", { name })}
            checked={isEnabled}
            disabled={disabledInFile}
            onChange={(isOn) => setEnabled(key, isOn)}
          />
        </>
      }
    >
      {!readOnly && mode === "glob" && (
        <SavingField
          isCode
          spellCheck={false}
          aria-label={t("settings.rules.cardGlobsAria", { name })}
          placeholder={t("settings.rules.cardGlobsPlaceholder")}
          saved={globsText}
          onCommit={(text) =>
            splitGlobs(text).join(", ") !== globsText && update({ globs: splitGlobs(text) })
          }
        />
      )}
      {!readOnly && mode === "agent_requested" && (
        <SavingField
          aria-label={t("settings.rules.cardDescAria", { name })}
          placeholder={t("settings.rules.cardDescPlaceholder")}
          saved={description}
          onCommit={(text) => text.trim() !== description && update({ description: text.trim() })}
        />
      )}
    </Card>
  );
}

interface SavingFieldProps extends TextFieldProps {
  readonly saved: string;
  /**
   * Runs on blur and on Enter even if the text is unchanged, so the caller has to compare before
   * it writes.
   */
  onCommit(text: string): unknown;
}

/** Commits on blur or Enter, and shows the saved text again whenever that changes. */
function SavingField({ saved, onCommit, ...props }: SavingFieldProps) {
  // The draft remembers which saved text it was begun from. If it was begun from "a" and reads
  // "ab" when "c" arrives as the saved text, the mismatch shows and the field turns to "c".
  const [draft, setDraft] = useState({ saved, text: saved });
  // Setting state while rendering makes React render again at once, so the outdated text does not
  // appear first as it could with an effect. The new draft carries the current saved text, which
  // ends the repetition.
  if (draft.saved !== saved) setDraft({ saved, text: saved });
  // An Enter that only confirms a composition of an input method does not commit, since the word
  // is still being typed.
  return (
    <TextField
      {...props}
      value={draft.text}
      onChange={(event) => setDraft({ saved, text: event.currentTarget.value })}
      onBlur={() => onCommit(draft.text)}
      onKeyDown={(event) => event.key === "Enter" && !event.nativeEvent.isComposing && onCommit(draft.text)}
    />
  );
}

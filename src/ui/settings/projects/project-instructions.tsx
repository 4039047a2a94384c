/*
 * Edits the instructions of a project in a text area that saves when it loses the focus. A local
 * draft covers the stored text from the first edit until a save succeeds, and a status below the
 * field reports success or too much text. The draft can also be filled from a file found in the
 * project; that text takes the same path as typed text and is stored on the next blur. Loading
 * from a file and revealing the folder are offered for local projects only.
 */
import { useEffect, useRef, useState } from "react";
import { errorMessage } from "../../../shared/errors.ts";
import { maxProjectInstructions, type ProjectEntry } from "../../../shared/projects/project.ts";
import { CheckIcon, ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { TextArea } from "../../base/controls/text-area.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Toolbar } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";
import styles from "./projects.module.css";

const savedMs = 1600;

/** Saves on blur. */
export function ProjectInstructions({ project }: { readonly project: ProjectEntry }) {
  const { name, path, remote, instructions: stored = "" } = project;
  const { t } = useLocale();
  const { take, toast } = useSettings();
  const field = useRef<HTMLTextAreaElement>(null);
  // Undefined means that nothing is being edited and the field follows the stored text. An empty
  // string is a real draft, which is how instructions are cleared.
  const [draft, setDraft] = useState<string>();
  const [status, setStatus] = useState<"saved" | "tooLong">();
  const text = draft ?? stored;

  // Hides the confirmation after a while. An edit changes the status, and the cleanup then cancels
  // the timer.
  useEffect(() => {
    if (status !== "saved") return;
    const timer = setTimeout(() => setStatus(undefined), savedMs);
    return () => clearTimeout(timer);
  }, [status]);

  const edit = (next: string) => {
    setDraft(next);
    setStatus(undefined);
  };

  // Runs on blur. Unchanged text drops the draft without a request. Text of exactly the maximum
  // length is still accepted; one character more keeps the draft, marks the field invalid and
  // sends nothing.
  const commit = async () => {
    if (text === stored) return setDraft(undefined);
    if (text.length > maxProjectInstructions) return setStatus("tooLong");
    try {
      // The new settings are taken over before the draft goes, because the field falls back to the
      // stored text from then on.
      take(await window.orvane.setProjectInstructions(path, text));
      // The person may type on while the request runs. If "ab" was sent and the field now holds
      // "abc", the draft stays for the next blur.
      setDraft((current) => (current === text ? undefined : current));
      setStatus("saved");
    } catch (error) {
      // The draft is kept after a failure, so leaving the field again retries the save.
      toast("error", errorMessage(error));
    }
  };

  // Replaces the text in the field with the content that was found. If nothing is found, a warning
  // appears and the draft stays as it was.
  const suggest = async () => {
    const found = await window.orvane.detectProjectInstructions(path);
    if (!found) return toast("warn", t("settings.projects.noAgentsFileToast"));
    edit(found.content);
    // Leaving the field is what saves the draft.
    field.current?.focus();
    toast("ok", t("settings.projects.loadedFromFileToast", { file: found.sourceFile }));
  };

  const reveal = async () => {
    const result = await window.orvane.revealPath(path);
    // A refusal comes back as a result with its own error text, which is shown as it is.
    if (!result.ok) toast("error", result.error);
  };

  return (
    <div className={styles.block}>
      <Toolbar title={t("settings.projects.instructionsLabel")}>
        {!remote && <ActionButton action={suggest}>{t("settings.projects.suggestFromAgents")}</ActionButton>}
      </Toolbar>
      <TextArea
        ref={field}
        rows={3}
        spellCheck={false}
        aria-label={t("settings.projects.instructionsAria", { name })}
        aria-invalid={status === "tooLong"}
        placeholder={t("settings.projects.instructionsPlaceholder")}
        value={text}
        onChange={(event) => edit(event.currentTarget.value)}
        onBlur={commit}
      />
      <div className={styles.foot}>
        <span dir="ltr">{`${text.length} / ${maxProjectInstructions}`}</span>
        <span role="status" className={status === "tooLong" ? styles.tooLong : styles.saved}>
          {status === "saved" && <CheckIcon size={13} />}
          {status && t(`settings.projects.${status}`)}
        </span>
        {!remote && (
          <ActionButton look="quiet" icon={<ExternalLinkIcon size={13} />} action={reveal}>
            {t("settings.projects.revealInFinder")}
          </ActionButton>
        )}
      </div>
    </div>
  );
}

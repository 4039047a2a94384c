/*
 * Shows a modal form that asks for one line of text, starting from a proposal. Submitting trims
 * the text and hands it to `onSubmit`, or calls `onCancel` when nothing has changed. Nothing here
 * closes the dialog, so the owner has to do that in both callbacks.
 */
import { type FormEvent, useState } from "react";
import { useLocale } from "../state/locale.tsx";
import { Button } from "./button.tsx";
import styles from "./dialogs.module.css";
import { Modal, ModalActions } from "./modal.tsx";
import { TextField } from "./text-field.tsx";

export interface PromptDialogProps {
  readonly title: string;
  readonly label: string;
  readonly initial: string;
  readonly confirmLabel?: string;
  readonly maxLength?: number;
  /** Submitting the proposal as it stands is a cancel, unless this is set. */
  readonly acceptsInitial?: boolean;
  onSubmit(text: string): void;
  onCancel(): void;
}

export function PromptDialog(props: PromptDialogProps) {
  const { title, label, initial, confirmLabel, maxLength = 120, acceptsInitial, onSubmit, onCancel } = props;
  const { t } = useLocale();
  // `initial` counts only on the first render; a later change of the prop does not replace what
  // has been typed.
  const [text, setText] = useState(initial);
  const trimmed = text.trim();

  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Blank text calls neither callback, so the dialog simply stays.
    if (!trimmed) return;
    // Both sides are trimmed: with the proposal "Notes", submitting "Notes " is still a cancel.
    if (trimmed === initial.trim() && !acceptsInitial) onCancel();
    else onSubmit(trimmed);
  };

  return (
    <Modal title={title} onCancel={onCancel}>
      <form className={styles.form} onSubmit={submit}>
        <label className={styles.field}>
          {label}
          <TextField
            data-autofocus=""
            value={text}
            maxLength={maxLength}
            spellCheck={false}
            onFocus={(event) => event.currentTarget.select()}
            onChange={(event) => setText(event.currentTarget.value)}
          />
        </label>
        <ModalActions>
          <Button onClick={onCancel}>{t("wb.common.cancel")}</Button>
          <Button type="submit" look="primary" disabled={!trimmed}>
            {confirmLabel ?? t("wb.common.save")}
          </Button>
        </ModalActions>
      </form>
    </Modal>
  );
}

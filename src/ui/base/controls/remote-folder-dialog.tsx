/*
 * Asks for a folder path in a modal form and waits while the owner checks it. `isPending` locks
 * the form during that time, and a failure unlocks it again with the message shown below the
 * field. On success the dialog only returns to its idle state; closing it is up to the owner.
 */
import { type FormEvent, useEffect, useRef, useState } from "react";
import { errorMessage } from "../../../shared/errors.ts";
import { useLocale } from "../state/locale.tsx";
import { Button } from "./button.tsx";
import styles from "./dialogs.module.css";
import { Modal, ModalActions } from "./modal.tsx";
import { TextField } from "./text-field.tsx";

export interface RemoteFolderDialogProps {
  readonly title: string;
  readonly label: string;
  readonly hint: string;
  readonly placeholder: string;
  readonly confirmLabel: string;
  readonly pendingLabel: string;
  /** Returns what is wrong with the path, or nothing; the owner closes the dialog on success. */
  onSubmit(path: string): Promise<string | undefined>;
  onCancel(): void;
}

export function RemoteFolderDialog(props: RemoteFolderDialogProps) {
  const { t } = useLocale();
  const field = useRef<HTMLInputElement>(null);
  const [path, setPath] = useState("~/");
  const [isPending, setIsPending] = useState(false);
  const [error, setError] = useState<string>();

  // The field is disabled while pending and cannot take the focus, so this waits for the render
  // that enables it again. As `submit` clears the error first, the same message twice in a row
  // still brings the focus back.
  useEffect(() => {
    if (error) field.current?.focus();
  }, [error]);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Stops a second submission while one is running, and a blank path.
    if (isPending || !path.trim()) return;
    setIsPending(true);
    setError(undefined);
    // A rejection becomes a message as well; otherwise the lines below would not run and the form
    // would stay locked.
    const failure = await props.onSubmit(path.trim()).catch((reason: unknown) => errorMessage(reason));
    setIsPending(false);
    setError(failure || undefined);
  };

  // While pending, the modal gets no `onCancel` and the Cancel button is disabled, so neither can
  // call the owner in the middle of a submission.
  return (
    <Modal title={props.title} onCancel={isPending ? undefined : props.onCancel}>
      <form className={styles.form} onSubmit={submit}>
        <label className={styles.field}>
          {props.label}
          <TextField
            ref={field}
            data-autofocus=""
            isCode
            value={path}
            placeholder={props.placeholder}
            spellCheck={false}
            disabled={isPending}
            aria-invalid={error ? true : undefined}
            onChange={(event) => setPath(event.currentTarget.value)}
          />
        </label>
        <p className={styles.hint}>{props.hint}</p>
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
        <ModalActions>
          <Button disabled={isPending} onClick={props.onCancel}>
            {t("wb.common.cancel")}
          </Button>
          <Button type="submit" look="primary" isBusy={isPending} disabled={isPending || !path.trim()}>
            {isPending ? props.pendingLabel : props.confirmLabel}
          </Button>
        </ModalActions>
      </form>
    </Modal>
  );
}

/*
 * Asks for a confirmation and locks the dialog while the confirmed action runs. Confirming sets
 * `isBusy`, which disables both buttons and takes the cancel handler away from the modal until the
 * promise of `onConfirm` settles. Closing is up to the caller, as nothing here removes the dialog
 * after a success.
 */
import { type ReactNode, useId, useState } from "react";
import { useLocale } from "../state/locale.tsx";
import { AnswerButton } from "./answer-button.tsx";
import { Button } from "./button.tsx";
import styles from "./dialogs.module.css";
import { Modal, ModalActions } from "./modal.tsx";

export interface ConfirmDialogProps {
  readonly title: string;
  readonly body: ReactNode;
  readonly confirmLabel: string;
  readonly danger?: boolean;
  /** Reports its own failures; the dialog only becomes usable again. */
  onConfirm(): Promise<unknown>;
  onCancel(): void;
}

/** Cancel has the focus at first, so that a hasty Enter changes nothing. */
export function ConfirmDialog({
  title,
  body,
  confirmLabel,
  danger,
  onConfirm,
  onCancel,
}: ConfirmDialogProps) {
  const { t } = useLocale();
  const bodyId = useId();
  const [isBusy, setIsBusy] = useState(false);

  const confirm = async () => {
    setIsBusy(true);
    try {
      // The wait keeps the dialog locked for the whole action. `finally` unlocks it after a
      // rejection too, so that the person can try again or cancel.
      await onConfirm();
    } finally {
      setIsBusy(false);
    }
  };

  return (
    <Modal title={title} role="alertdialog" bodyId={bodyId} onCancel={isBusy ? undefined : onCancel}>
      <div id={bodyId} className={styles.body}>
        {body}
      </div>
      <ModalActions>
        <Button data-autofocus="" disabled={isBusy} onClick={onCancel}>
          {t("wb.common.cancel")}
        </Button>
        <AnswerButton
          look={danger ? "danger" : "primary"}
          isBusy={isBusy}
          disabled={isBusy}
          onClick={confirm}
        >
          {confirmLabel}
        </AnswerButton>
      </ModalActions>
    </Modal>
  );
}

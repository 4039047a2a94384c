/*
 * Puts a confirmation dialog between a click and a deletion. The button only opens the dialog;
 * cancelling closes it, and confirming runs the caller's action first.
 */
import { useState } from "react";
import { Button, type ButtonProps } from "../../base/controls/button.tsx";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { TrashIcon } from "../../base/controls/icons.tsx";

/**
 * The paragraphs must differ from one another, because each text is also its React key.
 */
export interface ConfirmButtonProps extends Pick<ButtonProps, "disabled" | "children"> {
  readonly title: string;
  readonly paragraphs: readonly string[];
  readonly confirmLabel: string;
  readonly danger?: boolean;
  /** The dialog stays open until this settles. */
  onConfirm(): Promise<void>;
}

/** A button that deletes something once the person has confirmed. */
export function ConfirmButton({ disabled, children, paragraphs, onConfirm, ...dialog }: ConfirmButtonProps) {
  const [isAsking, setIsAsking] = useState(false);
  // The dialog closes after a failure too, and the rejection is passed on to ConfirmDialog. The
  // danger flag reaches the dialog and also tints the button.
  return (
    <>
      <Button
        isSmall
        look={dialog.danger ? "tinted" : "plain"}
        icon={<TrashIcon size={13} />}
        disabled={disabled}
        onClick={() => setIsAsking(true)}
      >
        {children}
      </Button>
      {isAsking && (
        <ConfirmDialog
          {...dialog}
          body={paragraphs.map((text) => <p key={text}>{text}</p>)}
          onCancel={() => setIsAsking(false)}
          onConfirm={() => onConfirm().finally(() => setIsAsking(false))}
        />
      )}
    </>
  );
}

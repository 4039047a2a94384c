import { type ReactNode, useEffect, useId, useRef } from "react";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { CloseIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { useReturnFocus } from "../../base/controls/return-focus.ts";
import styles from "./inline-form.module.css";

export interface InlineFormProps {
  readonly heading: string;
  /** The form's accessible name, where that is not its heading. */
  readonly label?: string;
  readonly closeLabel: string;
  readonly cancelLabel: string;
  readonly saveLabel: string;
  /** Replaces `saveLabel` while `isSaving`. */
  readonly savingLabel?: string;
  readonly isSaving: boolean;
  /** False while a required field is empty. */
  readonly canSave?: boolean;
  readonly error?: string | undefined;
  onSave(): void;
  /** The close icon, Cancel and Escape. */
  onClose(): void;
  readonly children: ReactNode;
}

/**
 * The form above a list that adds or edits one item. It focuses its first field and returns the focus when it
 * closes; give it the item's id as `key`, so that this also happens when it moves on to another item.
 */
export function InlineForm(props: InlineFormProps) {
  const { heading, isSaving, canSave = true, error, onClose } = props;
  const form = useRef<HTMLElement>(null);
  const saveButton = useRef<HTMLButtonElement>(null);
  useReturnFocus();
  useEffect(() => {
    form.current?.scrollIntoView({ block: "nearest" });
    const find = (selector: string) => form.current?.querySelector<HTMLElement>(selector);
    (find("[data-autofocus]") ?? find("input:enabled, textarea:enabled"))?.focus();
  }, []);
  // Disabling the button drops its focus, and with it a keyboard user's place and the form's Escape.
  useEffect(() => {
    if (!isSaving && document.activeElement === document.body) saveButton.current?.focus();
  }, [isSaving]);

  return (
    <section
      ref={form}
      aria-label={props.label ?? heading}
      className={styles.form}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || event.defaultPrevented) return;
        event.preventDefault();
        onClose();
      }}
    >
      <div className={styles.heading}>
        <strong>{heading}</strong>
        <IconButton isSmall label={props.closeLabel} onClick={onClose}>
          <CloseIcon size={14} />
        </IconButton>
      </div>
      {props.children}
      {error && <Notice tone="error">{error}</Notice>}
      <div className={styles.actions}>
        <Button disabled={isSaving} onClick={onClose}>
          {props.cancelLabel}
        </Button>
        <Button
          ref={saveButton}
          look="primary"
          isBusy={isSaving}
          disabled={isSaving || !canSave}
          onClick={props.onSave}
        >
          {isSaving ? (props.savingLabel ?? props.saveLabel) : props.saveLabel}
        </Button>
      </div>
    </section>
  );
}

export interface FieldProps {
  readonly label: string;
  readonly hint?: ReactNode;
  /** A button beside the control. */
  readonly action?: ReactNode;
  /** One `TextField`, `TextArea` or `Dropdown`. */
  readonly children: ReactNode;
}

/** A control with its label above and its hint below. */
export function Field({ label, hint, action, children }: FieldProps) {
  return (
    <div className={styles.field}>
      <div className={styles.withAction}>
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the control is the child */}
        <label>
          <span className={styles.label}>{label}</span>
          {children}
        </label>
        {action}
      </div>
      {hint && <p className={styles.hint}>{hint}</p>}
    </div>
  );
}

/** Several controls under one label, such as a list of variables. Each control needs its own name. */
export function FieldGroup({ label, hint, children }: Omit<FieldProps, "action">) {
  const labelId = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a legend can't take part in the grid
    <div role="group" aria-labelledby={labelId} className={styles.field}>
      <span id={labelId} className={styles.label}>
        {label}
      </span>
      {children}
      {hint && <p className={styles.hint}>{hint}</p>}
    </div>
  );
}

/** Fields side by side; they wrap when the dialog is narrow. */
export function FieldRow({ children }: { readonly children: ReactNode }) {
  return <div className={styles.fieldRow}>{children}</div>;
}

import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from "react";
import { createPortal } from "react-dom";
import { joinClasses } from "./join-classes.ts";
import styles from "./modal.module.css";
import { focusable, useReturnFocus } from "./return-focus.ts";

export interface ModalProps {
  readonly title: string;
  /** An alert interrupts: a screen reader reads its body at once. */
  readonly role?: "dialog" | "alertdialog";
  readonly className?: string;
  /** Escape, and a press on what lies behind the dialog. Absent while the dialog must not go away. */
  readonly onCancel?: (() => void) | undefined;
  readonly children: ReactNode;
}

/** Holds the focus while it is open and hands it back to where it was. */
export function Modal({ title, role = "dialog", className, onCancel, children }: ModalProps) {
  const titleId = useId();
  const dialog = useRef<HTMLDivElement>(null);
  useReturnFocus();

  useEffect(() => {
    const element = dialog.current;
    if (!element || element.contains(document.activeElement)) return;
    (element.querySelector<HTMLElement>("[data-autofocus]") ?? element).focus();
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Escape" && !event.defaultPrevented) {
      event.preventDefault();
      event.stopPropagation();
      onCancel?.();
    } else if (event.key === "Tab") {
      keepFocusInside(event, dialog.current);
    }
  };

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop only repeats what Escape does
    <div
      className={joinClasses("modal-backdrop", styles.backdrop)}
      onMouseDown={(event) => event.target === event.currentTarget && onCancel?.()}
      onKeyDown={onKeyDown}
    >
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles are dialogs */}
      <div
        ref={dialog}
        role={role}
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        className={joinClasses(styles.dialog, className)}
      >
        <h2 id={titleId} className={styles.title}>
          {title}
        </h2>
        {children}
      </div>
    </div>,
    document.body,
  );
}

export function ModalActions({ children }: { readonly children: ReactNode }) {
  return <div className={styles.actions}>{children}</div>;
}

function keepFocusInside(event: KeyboardEvent, dialog: HTMLElement | null): void {
  const stops = [...(dialog?.querySelectorAll<HTMLElement>(focusable) ?? [])];
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  const opposite = event.shiftKey ? stops.at(-1) : stops[0];
  if (!opposite || (document.activeElement !== edge && document.activeElement !== dialog)) return;
  event.preventDefault();
  opposite.focus();
}

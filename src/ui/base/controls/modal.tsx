import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useId, useRef } from "react";
import { createPortal } from "react-dom";
import { joinClasses } from "../join-classes.ts";
import { useHeldFocus } from "./held-focus.ts";
import styles from "./modal.module.css";
import { focusable, useReturnFocus } from "./return-focus.ts";

export interface ModalProps extends Omit<ModalFrameProps, "titleId"> {
  readonly title: string;
  readonly icon?: ReactNode;
}

export function Modal({ title, icon, className, children, ...frame }: ModalProps) {
  const titleId = useId();
  return (
    <ModalFrame titleId={titleId} className={joinClasses(styles.dialog, className)} {...frame}>
      <h2 id={titleId} className={styles.title}>
        {icon}
        {title}
      </h2>
      {children}
    </ModalFrame>
  );
}

export interface ModalFrameProps {
  /** Of the element that names the dialog. */
  readonly titleId: string;
  /** Of the element that says what the dialog is about. */
  readonly bodyId?: string;
  /** An alert interrupts: a screen reader reads its body at once. */
  readonly role?: "dialog" | "alertdialog";
  readonly className?: string | undefined;
  /** Escape, and a press on what lies behind the dialog. Absent while the dialog must not go away. */
  readonly onCancel?: (() => void) | undefined;
  readonly children: ReactNode;
}

/** A dialog without a look of its own. Holds the focus while it is open and hands it back to where it was. */
export function ModalFrame(props: ModalFrameProps) {
  const { titleId, bodyId, role = "dialog", className, onCancel, children } = props;
  const backdrop = useRef<HTMLDivElement>(null);
  const dialog = useRef<HTMLDivElement>(null);
  useReturnFocus();
  useHeldFocus(backdrop);

  useEffect(() => {
    const element = dialog.current;
    if (!element || element.contains(document.activeElement)) return;
    (element.querySelector<HTMLElement>("[data-autofocus]") ?? element).focus();
  }, []);

  const onKeyDown = (event: Pick<KeyboardEvent, KeyFields>) => {
    if (event.key === "Escape" && !event.defaultPrevented) {
      event.preventDefault();
      event.stopPropagation();
      onCancel?.();
    } else if (event.key === "Tab") {
      keepFocusInside(event, dialog.current);
    }
  };

  // A control that is disabled or removed while focused leaves the focus on the body.
  const onKeyOfPage = useEffectEvent((event: globalThis.KeyboardEvent) => {
    const isOnTop = [...document.querySelectorAll(".modal-backdrop")].at(-1) === backdrop.current;
    if (event.target === document.body && isOnTop) onKeyDown(event);
  });
  useEffect(() => {
    const listener = (event: globalThis.KeyboardEvent) => onKeyOfPage(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop only repeats what Escape does
    <div
      ref={backdrop}
      className={joinClasses("modal-backdrop", styles.backdrop)}
      // The second half of the double click that opened the dialog doesn't close it.
      onMouseDown={(event) => event.target === event.currentTarget && event.detail < 2 && onCancel?.()}
      // While a Japanese word is being written, Escape only takes that back.
      onKeyDown={(event) => event.nativeEvent.isComposing || onKeyDown(event)}
    >
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles are dialogs */}
      <div
        ref={dialog}
        role={role}
        aria-modal="true"
        aria-labelledby={titleId}
        aria-describedby={bodyId}
        tabIndex={-1}
        className={className}
      >
        {children}
      </div>
    </div>,
    document.body,
  );
}

type KeyFields = "key" | "shiftKey" | "defaultPrevented" | "preventDefault" | "stopPropagation";

export function ModalActions({ children }: { readonly children: ReactNode }) {
  return <div className={styles.actions}>{children}</div>;
}

function keepFocusInside(event: Pick<KeyboardEvent, KeyFields>, dialog: HTMLElement | null): void {
  const stops = [...(dialog?.querySelectorAll<HTMLElement>(focusable) ?? [])];
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  const opposite = event.shiftKey ? stops.at(-1) : stops[0];
  if (!opposite || (document.activeElement !== edge && document.activeElement !== dialog)) return;
  event.preventDefault();
  opposite.focus();
}

import { type RefObject, useEffect } from "react";

/**
 * Keeps the focus in front of a modal backdrop. What lies behind it may still ask for the focus, such as an editor
 * that has only now loaded, and would get what the person types into the dialog.
 */
export function useHeldFocus(backdrop: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    // Menus and further dialogs are appended to the page later, and so come after it.
    const isInFront = (element: Element | null) =>
      element !== null &&
      backdrop.current !== null &&
      !(backdrop.current.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_PRECEDING);
    const onFocus = ({ relatedTarget }: FocusEvent) => {
      if (!backdrop.current?.isConnected || isInFront(document.activeElement)) return;
      const before =
        relatedTarget instanceof HTMLElement && isInFront(relatedTarget) ? relatedTarget : undefined;
      (before ?? backdrop.current.querySelector<HTMLElement>("[aria-modal][tabindex], input"))?.focus();
    };
    document.addEventListener("focusin", onFocus);
    return () => document.removeEventListener("focusin", onFocus);
  }, [backdrop]);
}

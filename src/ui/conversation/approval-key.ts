import { type RefObject, useEffect, useEffectEvent } from "react";

/** Where the focus may be for the approval key to count. A composer has it as `data-approval-key` too. */
export const approvalKeyArea = { "data-approval-key": "" };

/**
 * Ctrl or Cmd with Enter presses the button, as long as the person could press it: nothing lies over
 * it, and they are not typing somewhere else, where the same keys mean something else.
 */
export function useApprovalKey(button: RefObject<HTMLElement | null>, isActive: boolean, answer: () => void) {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const isApproval =
      event.key === "Enter" &&
      (event.metaKey || event.ctrlKey) &&
      !event.shiftKey &&
      !event.altKey &&
      !event.repeat &&
      !event.isComposing;
    if (!isApproval || !hasFocusHere() || !canBePressed(button.current)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    answer();
  });
  useEffect(() => {
    if (!isActive) return undefined;
    window.addEventListener("keydown", onKeyDown, { capture: true });
    return () => window.removeEventListener("keydown", onKeyDown, { capture: true });
  }, [isActive]);
}

function hasFocusHere(): boolean {
  const focused = document.activeElement;
  return !focused || focused === document.body || focused.closest("[data-approval-key]") !== null;
}

function canBePressed(button: HTMLElement | null): boolean {
  if (!button || document.querySelector('[aria-modal="true"]')) return false;
  const { left, top, width, height } = button.getBoundingClientRect();
  const atItsPlace = document.elementFromPoint(left + width / 2, top + height / 2);
  return atItsPlace !== null && button.contains(atItsPlace);
}

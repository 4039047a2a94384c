import { type RefObject, useEffect, useEffectEvent } from "react";
import { answerPauseMs, noteAnswer } from "../base/answer-pause.ts";

/** Where the focus may be for the approval key to count. A composer has it as `data-approval-key` too. */
export const approvalKeyArea = { "data-approval-key": "" };

/** Marks what a prompt asks about, of which the start has to be in sight. */
export const approvalSubject = { "data-approval-subject": "" };

/**
 * Ctrl or Cmd with Enter presses the button, as long as the person could press it: nothing lies over
 * it, they see what it approves, and they are not writing a message, where the same keys send that.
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
    if (!isApproval || !hasFocusHere() || hasUnsentText() || !canBePressed(button.current)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (answerPauseMs() > 0) return;
    noteAnswer();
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

const hasUnsentText = (): boolean =>
  [...document.querySelectorAll<HTMLTextAreaElement>("[data-approval-key] textarea")].some(
    (field) => field.value.trim() !== "" && field.checkVisibility(),
  );

function canBePressed(button: HTMLElement | null): boolean {
  if (!button || document.querySelector('[aria-modal="true"]')) return false;
  const subject = button.closest("[role=group]")?.querySelector("[data-approval-subject]") ?? button;
  return isInSight(button) && isInSight(subject);
}

/** Its first line is neither covered nor scrolled away. */
function isInSight(element: Element): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  const atItsPlace = document.elementFromPoint(left + width / 2, top + Math.min(height / 2, 12));
  return atItsPlace !== null && element.contains(atItsPlace);
}

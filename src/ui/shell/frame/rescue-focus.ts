import { rememberFocus } from "../../base/controls/return-focus.ts";

/**
 * A control that is removed or disabled while focused leaves the focus on the body, where typing does
 * nothing. This moves it to the composer or the shown editor or, in a side panel, to the control that takes
 * its place. Returns a function that stops it.
 */
export function rescueLostFocus(): () => void {
  let focused:
    | { readonly element: Element; readonly focusNearby: () => void; readonly isAside: boolean }
    | undefined;
  let frame = 0;

  const rescue = () => {
    if (!focused) return;
    const { element, focusNearby, isAside } = focused;
    const isLost = !element.isConnected || (!isAside && element.matches(":disabled"));
    const { activeElement, body } = document;
    // A dialog looks after its own focus.
    if (
      !isLost ||
      (activeElement !== body && activeElement !== element) ||
      document.querySelector('[aria-modal="true"]')
    )
      return;
    const field = isAside ? undefined : findWritingPlace();
    focused = undefined;
    changes.disconnect();
    if (field) field.focus({ preventScroll: true });
    else focusNearby();
  };
  const changes = new MutationObserver(() => {
    // Whatever has just opened may still want the focus for itself.
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(rescue);
  });
  const onFocus = ({ target }: FocusEvent) => {
    changes.disconnect();
    focused = undefined;
    // While the person types a message or works in a terminal, the page need not be observed.
    if (!(target instanceof Element) || target.matches(unobserved)) return;
    // What is near a dialog in the page has nothing to do with it.
    const isInDialog = target.closest('[aria-modal="true"]') !== null;
    focused = {
      element: target,
      focusNearby: isInDialog ? () => {} : rememberFocus(),
      isAside: target.closest("aside") !== null,
    };
    changes.observe(document.body, { subtree: true, childList: true, attributeFilter: ["disabled"] });
  };

  window.addEventListener("focusin", onFocus);
  return () => {
    window.removeEventListener("focusin", onFocus);
    changes.disconnect();
    cancelAnimationFrame(frame);
  };
}

const unobserved = "[data-approval-key] textarea, .xterm textarea";
const writingPlaces = "[data-approval-key] textarea:enabled, .monaco-editor [role=textbox]";

const findWritingPlace = () =>
  [...document.querySelectorAll<HTMLElement>(writingPlaces)].findLast((field) => field.checkVisibility());

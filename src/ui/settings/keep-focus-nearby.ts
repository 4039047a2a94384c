import { flushSync } from "react-dom";
import { rememberFocus } from "../base/controls/return-focus.ts";

/** For a change that removes the focused control: the control that takes its place gets the focus. */
export function keepFocusNearby(change: () => void): void {
  const restoreFocus = rememberFocus();
  flushSync(change);
  restoreFocus();
}

/*
 * Brings a window to the front and resolves to true only if the person picks the first button,
 * whose text depends on `action`.
 */
import type { Desktop, DesktopWindow, LeaveAction } from "../../desktop/desktop.ts";
import { translate } from "../../shared/texts/translate.ts";

/** Asks whether a window's unsaved text may be lost. */
export async function confirmDiscard(
  desktop: Desktop,
  window: DesktopWindow,
  action: LeaveAction,
): Promise<boolean> {
  if (window.isMinimised) window.restore();
  window.focus();
  // Cancel, at index 1, is both the default and the cancel choice.
  const choice = await desktop.showMessage({
    window,
    kind: "warning",
    message: translate("core.main.dialogs.unsavedFiles.message"),
    detail: translate("core.main.dialogs.unsavedFiles.detail"),
    buttons: [translate(`core.main.dialogs.unsavedFiles.${action}`), translate("core.main.dialogs.cancel")],
    defaultIndex: 1,
    cancelIndex: 1,
  });
  return choice === 0;
}

import type { Desktop, DesktopWindow } from "../../desktop/desktop.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { Problems } from "./problems.ts";

/** Tells the person when a page, or the browser that draws the windows, has crashed. */
export function explainCrashes(desktop: Desktop, problems: Problems): void {
  desktop.onPageGone((window, reason) => {
    if (reason === "crashed-again") void offerReload(desktop, window);
    else problems.report({ kind: "window-crashed", at: Date.now() });
  });
  desktop.onBrowserFailed((reason) => {
    // Without a browser there is no window in which to show it.
    const body = translate("core.main.errors.browserFailed", { error: reason });
    console.error(body);
    desktop.notifications.show({ title: desktop.facts.name, body, isSilent: false, onClick() {} });
    process.exitCode = 1;
    void desktop.quit();
  });
}

async function offerReload(desktop: Desktop, window: DesktopWindow): Promise<void> {
  // It shows the browser's own error page.
  window.hide();
  const choice = await desktop.showMessage({
    kind: "error",
    message: translate("core.main.dialogs.windowCrashed.message"),
    detail: translate("core.main.dialogs.windowCrashed.detail"),
    buttons: [
      translate("core.main.dialogs.windowCrashed.reload"),
      translate("core.main.dialogs.windowCrashed.close"),
    ],
    // Closing the last window ends the tasks, so only its own button does that.
    defaultIndex: 0,
    cancelIndex: 0,
  });
  if (choice === 1) {
    window.destroy();
    return;
  }
  window.reload();
  window.focus();
}

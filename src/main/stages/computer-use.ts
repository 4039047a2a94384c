import { ComputerUse } from "../computer/computer-use.ts";
import type { ComputerHelpers } from "./computer-helpers.ts";
import type { Core } from "./core.ts";
import type { QuitSteps } from "./quit-steps.ts";

/** The screen and other programs, as agents use them. */
export function startComputerUse(core: Core, helpers: ComputerHelpers, quit: QuitSteps): ComputerUse {
  const { desktop, settings, windows, broadcast } = core;
  const computerUse = new ComputerUse({
    platform: process.platform,
    env: process.env,
    desktop,
    screensDir: settings.screensDir,
    prefs: settings.prefs,
    broadcast,
    helper: helpers.helper,
    helperTools: helpers.helperTools,
    windowsInput: helpers.windowsInput,
    showApp() {
      desktop.ownWindows.bringBack();
      windows.showMainWindow();
    },
  });
  core.onUpdate((message) => {
    if (message.type === "approval") computerUse.approvalAsked(message.request.approvalId);
    else if (message.type === "approval-cleared") computerUse.approvalAnswered(message.approvalId);
  });
  quit.add("system", () => computerUse.dispose());
  return computerUse;
}

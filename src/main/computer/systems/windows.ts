/*
 * Builds the control of a Windows computer from parts that meet only here. Pictures and the bounds
 * of the display come from a screen reader that is asked for anew each time, while clicks, keys
 * and text go to the input helper, after steps have been converted for the primary display.
 * Opening things takes a separate path, through the desktop's own openers or through `start` in
 * cmd.exe.
 */
import type { Desktop } from "../../../desktop/desktop.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ComputerSystem, OpenRequest } from "./computer-system.ts";
import type { RunProcess } from "./run-process.ts";
import { createStepInput } from "./step-input.ts";
import { toHelperSteps, type WindowsInput } from "./windows-steps.ts";

export type WindowsDesktop = Pick<Desktop, "openScreenReader" | "clipboard" | "openLink" | "openPath">;

/** The picture comes from the desktop shell, and input goes through the input helper. */
export function createWindowsSystem(
  desktop: WindowsDesktop,
  helper: WindowsInput,
  run: RunProcess,
): ComputerSystem {
  const screen = async () => {
    const control = await desktop.openScreenReader();
    if (!control) throw new Error(translate("core.computer.screenshotFailed"));
    return control;
  };
  const input = createStepInput(
    {
      async sendInput(steps, signal) {
        // The display is read again for every batch, so the steps are converted with its present
        // bounds and not with those of an earlier picture.
        const display = await (await screen()).primaryDisplay();
        await helper.send(toHelperSteps(steps, display), signal);
      },
      typePlain: (text, signal) => helper.send([{ op: "type", text }], signal, 60_000),
    },
    desktop.clipboard,
  );

  return {
    ...input,
    async captureScreen() {
      const control = await screen();
      const area = await control.primaryDisplay();
      return { picture: await control.capture(area), area };
    },
    async captureRegion() {
      throw new Error(translate("core.computer.regionMacOnly"));
    },
    prepareInput: () => helper.preStart(),
    async requireControl() {},
    open: (what) => openWindowsTarget(what, desktop, run),
    readPermissions: async () => ({ accessibility: true, screen: "granted" }),
    openPermissionSettings: async () => false,
  };
}

async function openWindowsTarget(
  { app, target }: OpenRequest,
  desktop: WindowsDesktop,
  run: RunProcess,
): Promise<void> {
  if (app === undefined) {
    // `ms-settings:display` goes to the link opener, while `C:\notes.txt` has none of these
    // schemes and is opened as a path.
    const isAddress = /^(?:https?|file|mailto|ms-settings):/i.test(target);
    return isAddress ? desktop.openLink(target) : desktop.openPath(target);
  }
  // The name lands between quotes on a command line, so just 1 to 80 letters, digits, spaces and
  // `._()-` pass.
  if (!/^[\p{L}\p{N} ._()-]{1,80}$/u.test(app)) throw new Error(`"${app}" is not a valid application name.`);
  if (target !== undefined && /["%^&|<>\r\n]/.test(target)) {
    throw new Error("The target contains characters that cannot be passed to an application.");
  }
  // The first quoted word is the title of the window.
  const line = `/d /c start "" "${app}"${target === undefined ? "" : ` "${target}"`}`;
  // Verbatim passing keeps Node from quoting the line again, so cmd.exe gets the quotes as written
  // above.
  const { code, stderr } = await run("cmd.exe", [line], {
    timeoutMs: 20_000,
    windowsVerbatimArguments: true,
  });
  if (code !== 0) throw new Error(stderr || `Could not open ${app}.`);
}

/*
 * Implements the computer system on top of the desktop shell's screen control. Input steps,
 * captures and region selection first obtain that control, and fail with a translated message when
 * there is none. Opening things needs no control and goes straight to the desktop.
 */
import { isAbsolute } from "node:path";
import type { Desktop } from "../../../desktop/desktop.ts";
import { expandHome } from "../../../shared/node/paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { type ComputerSystem, regionTimeoutMs } from "./computer-system.ts";
import { createStepInput } from "./step-input.ts";

export type LinuxDesktop = Pick<
  Desktop,
  "openScreenControl" | "clipboard" | "openLink" | "openPath" | "openApplication"
>;

/** X11, through the desktop shell. */
export function createLinuxSystem(desktop: LinuxDesktop, home: string): ComputerSystem {
  // Asked for at each use, so a system can be created without a screen and fails only when one is
  // needed.
  const screen = async () => {
    const control = await desktop.openScreenControl();
    if (!control) throw new Error(translate("core.computer.needsX11"));
    return control;
  };
  const input = createStepInput(
    {
      sendInput: async (steps, signal) => (await screen()).sendInput(steps, signal),
      typePlain: async (text, signal) => (await screen()).typePlain(text, signal),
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
    async captureRegion(whileSelecting) {
      // Obtained before `whileSelecting` starts, so a missing screen fails without entering the
      // selection.
      const control = await screen();
      return whileSelecting(async () => {
        // No area counts as cancelled.
        const area = await control.selectRegion(AbortSignal.timeout(regionTimeoutMs));
        return area ? { picture: await control.capture(area) } : { cancelled: true };
      });
    },
    async requireControl() {
      await screen();
    },
    async open({ app, target = "" }) {
      const expanded = expandHome(target, home);
      // A scheme such as `https:` or `mailto:` makes an address. With no app, "firefox" opens as
      // an application, while "notes/a.txt" is neither address nor absolute path and is refused.
      const isAddress = /^[a-z][a-z\d+.-]*:/i.test(target);
      const isPath = isAbsolute(expanded);
      // A bare name as the target means an application, as it does to the guard.
      if (app === undefined && !isAddress && !isPath && !target.includes("/")) {
        return desktop.openApplication(target);
      }
      if (target !== "" && !isAddress && !isPath)
        throw new Error("Give the target as a URL or an absolute path.");
      // An empty target becomes undefined, which just opens the application.
      if (app !== undefined) return desktop.openApplication(app, expanded || undefined);
      return isAddress ? desktop.openLink(target) : desktop.openPath(expanded);
    },
    // Both permissions follow from whether there is screen control.
    readPermissions: async () =>
      (await desktop.openScreenControl())
        ? { accessibility: true, screen: "granted" }
        : { accessibility: false, screen: "unknown" },
    openPermissionSettings: async () => false,
  };
}

/*
 * Assembles the macOS system from its capture and input parts, and adds opening things and
 * handling permissions. All of them share one process runner, while permission questions go to
 * `privacy`.
 */
import { translate } from "../../../../shared/texts/translate.ts";
import type { ComputerSystem } from "../computer-system.ts";
import { createMacCapture, type MacCaptureParts } from "./mac-capture.ts";
import { createMacInput } from "./mac-input.ts";

/** Everything goes through the system's programs screencapture, osascript and open. */
export function createMacSystem(parts: MacCaptureParts): ComputerSystem {
  const { run, privacy } = parts;
  return {
    ...createMacCapture(parts),
    ...createMacInput(run),
    async requireControl() {
      // Checks silently first, so that a trusted application never causes a prompt. After
      // prompting it throws regardless of the answer, and the action has to be tried again.
      if (await privacy.isAccessibilityTrusted(false)) return;
      await privacy.isAccessibilityTrusted(true);
      throw new Error(translate("core.computer.accessibilityRequired"));
    },
    async open({ app, target }) {
      const args = [...(app === undefined ? [] : ["-a", app]), ...(target === undefined ? [] : [target])];
      const { code, stderr } = await run("open", args, { timeoutMs: 20_000 });
      // The runner reports failures through the code, so without this check a failed start would
      // pass as success.
      if (code !== 0) throw new Error(stderr || "open failed");
    },
    async readPermissions() {
      const [accessibility, screen] = await Promise.all([
        privacy.isAccessibilityTrusted(false),
        privacy.screenAccess(false),
      ]);
      return { accessibility, screen };
    },
    async openPermissionSettings(kind) {
      // Only accessibility is asked for before its pane opens.
      if (kind === "accessibility") await privacy.isAccessibilityTrusted(true);
      await privacy.openSettings(kind);
      return true;
    },
  };
}

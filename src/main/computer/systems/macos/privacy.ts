import type { ComputerPermissionKind, ComputerPermissionStatus } from "../../../../shared/system/computer.ts";
import type { RunProcess } from "../run-process.ts";
import { runAutomation } from "./automation.ts";
import { hasScreenAccess, isAccessibilityTrusted, readMicrophoneAccess } from "./programs.ts";

export type MediaAccess = ComputerPermissionStatus["screen"];

/** The privacy permissions of macOS. With `shouldAsk` the system shows its prompt if it has one. */
export interface MacPrivacy {
  isAccessibilityTrusted(shouldAsk: boolean): Promise<boolean>;
  screenAccess(shouldAsk: boolean): Promise<MediaAccess>;
  microphoneAccess(shouldAsk: boolean): Promise<MediaAccess>;
  openSettings(kind: ComputerPermissionKind): Promise<void>;
}

const authorizationStates = ["not-determined", "restricted", "denied", "granted"] as const;
const panes = { accessibility: "Privacy_Accessibility", screen: "Privacy_ScreenCapture" };

/** macOS judges a child process by the application that started it, so that osascript can ask for us. */
export function createMacPrivacy(run: RunProcess): MacPrivacy {
  const ask = <Output>(program: (shouldAsk: boolean) => Output, shouldAsk: boolean) =>
    runAutomation(run, program, shouldAsk, {
      timeoutMs: shouldAsk ? 120_000 : 10_000,
      fallback: "osascript failed",
    }).catch((error: unknown) => {
      console.error("A privacy permission could not be read.", error);
      return undefined;
    });
  return {
    isAccessibilityTrusted: async (shouldAsk) => (await ask(isAccessibilityTrusted, shouldAsk)) === true,
    async screenAccess(shouldAsk) {
      const isGranted = await ask(hasScreenAccess, shouldAsk);
      // The system doesn't tell a refusal from a question that was never asked.
      return isGranted === undefined ? "unknown" : isGranted ? "granted" : "not-determined";
    },
    microphoneAccess: async (shouldAsk) =>
      authorizationStates[(await ask(readMicrophoneAccess, shouldAsk)) ?? -1] ?? "unknown",
    async openSettings(kind) {
      const address = `x-apple.systempreferences:com.apple.preference.security?${panes[kind]}`;
      const { code, stderr } = await run("open", [address], { timeoutMs: 20_000 });
      if (code !== 0) console.error("The privacy settings could not be opened.", stderr);
    },
  };
}

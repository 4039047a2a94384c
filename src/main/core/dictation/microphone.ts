import { runChild } from "../../../shared/node/run-child.ts";
import type { MicrophoneStatus } from "../../../shared/system/dictation.ts";
import type { Platform } from "../../../shared/system/platform.ts";

/** The operating system's permission to record. */
export interface Microphone {
  status(): Promise<MicrophoneStatus>;
  /** Waits for the person's answer if the system has yet to ask. */
  request(): Promise<MicrophoneStatus>;
  openSettings(): Promise<void>;
}

/** Only macOS tells whether an application may record. With `shouldAsk` it shows its prompt. */
export type MicrophoneAccess = (shouldAsk: boolean) => Promise<MicrophoneStatus>;

const settingsCommands: Partial<Record<Platform, readonly [program: string, address: string]>> = {
  darwin: ["open", "x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone"],
  win32: ["explorer.exe", "ms-settings:privacy-microphone"],
};

export function createMicrophone(platform: Platform, access?: MicrophoneAccess): Microphone {
  const status = async () => (await access?.(false)) ?? "unknown";
  return {
    status,
    async request() {
      const before = await status();
      return access && before === "not-determined" ? access(true) : before;
    },
    async openSettings() {
      const command = settingsCommands[platform];
      // The exit code says nothing: Explorer ends with 1 when it has succeeded.
      if (command) await runChild(command[0], [command[1]], { timeoutMs: 20_000 });
    },
  };
}

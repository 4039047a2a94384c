import type { Platform } from "./platform.ts";

/** How a command line is handed to the platform's shell. */
export interface ShellCommand {
  readonly bin: string;
  readonly args: readonly string[];
  /** The shell leads its own process group, so that ending the group ends all that it started. */
  readonly detached: boolean;
  readonly windowsVerbatimArguments: boolean;
}

export function shellCommandSpec(
  commandLine: string,
  platform: Platform = "darwin",
  env: Readonly<Record<string, string | undefined>> = {},
): ShellCommand {
  if (platform === "win32") {
    // With /s the interpreter removes exactly the outer quotes and leaves those inside alone.
    const args = ["/d", "/s", "/c", `"${commandLine}"`];
    return { bin: env.ComSpec || "cmd.exe", args, detached: false, windowsVerbatimArguments: true };
  }
  const bin = platform === "darwin" ? "/bin/zsh" : "/bin/sh";
  return { bin, args: ["-lc", commandLine], detached: true, windowsVerbatimArguments: false };
}

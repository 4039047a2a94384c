import type { Platform } from "./platform.ts";

type Environment = Readonly<Record<string, string | undefined>>;

export interface ShellCommand {
  readonly bin: string;
  readonly args: readonly string[];
  /** The child leads its own process group, so that all of it can be ended. */
  readonly detached: boolean;
  readonly windowsVerbatimArguments: boolean;
}

/** Runs one command line as the person would have typed it. */
export function shellCommandSpec(
  commandLine: string,
  platform: Platform,
  env: Environment = {},
): ShellCommand {
  if (platform === "win32") {
    return {
      bin: env.ComSpec || "cmd.exe",
      // With /s only the outer quotes go, and quotes inside the command line stay as they are.
      args: ["/d", "/s", "/c", `"${commandLine}"`],
      detached: false,
      windowsVerbatimArguments: true,
    };
  }
  return {
    bin: defaultShell(platform),
    args: ["-lc", commandLine],
    detached: supportsProcessGroups(platform),
    windowsVerbatimArguments: false,
  };
}

const defaultShell = (platform: Platform): string => (platform === "darwin" ? "/bin/zsh" : "/bin/sh");

/** The shell of a terminal. `preferred` is the one that the person chose, if any. */
export function terminalShellCommand({
  platform,
  env = {},
  preferred = "",
}: {
  readonly platform: Platform;
  readonly env?: Environment;
  readonly preferred?: string;
}): { readonly file: string; readonly args: readonly string[] } {
  const chosen = preferred.trim();
  if (platform === "win32") {
    const file = chosen || windowsPowerShellPath(env);
    return { file, args: interactiveShellArgs(file) };
  }
  return { file: chosen || env.SHELL || defaultShell(platform), args: ["-l"] };
}

function windowsPowerShellPath(env: Environment): string {
  const root = env.SystemRoot || env.windir;
  if (!root) return "powershell.exe";
  return `${root.replace(/[\\/]+$/, "")}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`;
}

function interactiveShellArgs(file: string): readonly string[] {
  const name = file.split(/[\\/]/).at(-1) ?? "";
  return /^(?:powershell|pwsh)(?:\.exe)?$/i.test(name) ? ["-NoLogo"] : [];
}

/** A name that is looked for on the search path, not a place. */
export const isBareCommandName = (command: string): boolean => !/[\\/]/.test(command);

/** Ends the process and all that it started. */
export const taskkillArgs = (processId: number): readonly string[] => [
  "/pid",
  String(Math.trunc(processId)),
  "/T",
  "/F",
];

const supportsProcessGroups = (platform: Platform): boolean => platform !== "win32";

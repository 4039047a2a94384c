import type { Platform } from "./platform.ts";

type Environment = Readonly<Record<string, string | undefined>>;

/** Windows tells no letter cases apart in the names of variables, but a copy of the environment does. */
export const variableOf = (env: Environment, name: string): string | undefined =>
  env[name] ?? Object.entries(env).find(([key]) => key.toUpperCase() === name.toUpperCase())?.[1];

/** A program of Windows itself. For its bare name, Windows would first look in the working folder. */
export function windowsProgram(name: string, env: Environment): string {
  const root = variableOf(env, "SystemRoot") || variableOf(env, "windir");
  return root ? `${root.replace(/[\\/]+$/, "")}\\System32\\${name}` : (name.split("\\").at(-1) ?? name);
}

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
      bin: variableOf(env, "ComSpec") || windowsProgram("cmd.exe", env),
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
    const file = chosen || windowsProgram("WindowsPowerShell\\v1.0\\powershell.exe", env);
    return { file, args: interactiveShellArgs(file) };
  }
  return { file: chosen || env.SHELL || defaultShell(platform), args: ["-l"] };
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

import { join, resolve } from "node:path";
import type { Desktop } from "../desktop.ts";
import { existingPath, exists, nearestFolder, webAddress } from "../open-targets.ts";
import type { Win32 } from "./win32/win32.ts";

type Openers = Pick<Desktop, "openAddress" | "openLink" | "openPath" | "revealPath" | "openApplication">;

const showNormally = 1;
/** ShellExecute returns a code up to this one when it fails. */
const lastErrorCode = 32;
const reasons: Readonly<Record<number, string>> = {
  2: "it was not found",
  3: "it was not found",
  5: "access was denied",
  31: "no program is set up for it",
};

export function createOpeners({ callAsync }: Win32, env: NodeJS.ProcessEnv): Openers {
  const open = async (target: string, parameters: string | null = null) => {
    const code = await callAsync.ShellExecuteW(0, null, target, parameters, null, showNormally);
    if (code <= lastErrorCode)
      throw new Error(`Could not open ${target}: ${reasons[code] ?? `code ${code}`}`);
  };
  const explorer = join(env.SystemRoot || "C:\\Windows", "explorer.exe");
  return {
    openAddress: async (address) => open(webAddress(address)),
    // The handler's command line has the address between quotes, which it must not be able to close.
    openLink: async (address) => open(new URL(address).href.replaceAll('"', "%22")),
    openPath: async (path) => open(await existingPath(path)),
    revealPath: async (path) =>
      (await exists(path)) ? open(explorer, `/select,"${resolve(path)}"`) : open(await nearestFolder(path)),
    openApplication: (name, target) => open(name, target === undefined ? null : commandLine([target])),
  };
}

/** Quotes each argument by the rules of CommandLineToArgvW. Not for cmd.exe. */
export const commandLine = (args: readonly string[]): string =>
  args
    .map(
      (argument) =>
        `"${argument.replace(/(\\*)("|$)/g, (_, slashes, quote) => `${slashes}${slashes}${quote && '\\"'}`)}"`,
    )
    .join(" ");

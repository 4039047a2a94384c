/*
 * Runs `open` once for a call, with addresses parsed and paths made absolute first. A failed check
 * or a failing program rejects the call.
 */
import { resolve } from "node:path";
import type { Desktop } from "../desktop.ts";
import { existingPath, exists, nearestFolder, webAddress } from "../open-targets.ts";
import { runProgram } from "./run-program.ts";

type Openers = Pick<Desktop, "openAddress" | "openLink" | "openPath" | "revealPath" | "openApplication">;

export function createOpeners(env: NodeJS.ProcessEnv): Openers {
  const open = async (...args: string[]) => {
    await runProgram("open", args, { env });
  };
  return {
    openAddress: async (address) => open(webAddress(address)),
    openLink: async (address) => open(new URL(address).href),
    openPath: async (path) => open(await existingPath(path)),
    revealPath: async (path) =>
      (await exists(path)) ? open("-R", resolve(path)) : open(await nearestFolder(path)),
    // `--` ends the options, so that a target starting with a dash is still taken as a target.
    openApplication: (name, target) => open("-a", name, ...(target === undefined ? [] : ["--", target])),
  };
}

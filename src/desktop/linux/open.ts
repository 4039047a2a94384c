import { spawn } from "node:child_process";
import { pathToFileURL } from "node:url";
import { existingPath, exists, nearestFolder, webAddress } from "../open-targets.ts";
import type { Bus } from "./bus.ts";
import { BusError } from "./bus-error.ts";

/** Opens a web address in the person's browser. */
export async function openAddress(address: string, env: NodeJS.ProcessEnv): Promise<void> {
  await openWith([...openers, ["sensible-browser"], ["x-www-browser"]], webAddress(address), env);
}

export async function openLink(address: string, env: NodeJS.ProcessEnv): Promise<void> {
  const { protocol, href } = new URL(address);
  if (protocol === "https:" || protocol === "http:") await openAddress(href, env);
  else await openWith(openers, href, env);
}

/** Opens a file or folder with the program that the person has chosen for its kind. */
export async function openPath(path: string, env: NodeJS.ProcessEnv): Promise<void> {
  await openWith(openers, await existingPath(path), env);
}

/**
 * Shows a file in the file manager, selected. Where that isn't possible, or the file does not exist
 * yet, the nearest folder is opened.
 */
export async function revealPath(path: string, bus: Bus | undefined, env: NodeJS.ProcessEnv): Promise<void> {
  if (bus !== undefined && (await exists(path)) && (await showInFileManager(path, bus))) return;
  await openPath(await nearestFolder(path), env);
}

async function showInFileManager(path: string, bus: Bus): Promise<boolean> {
  const name = "org.freedesktop.FileManager1";
  const manager = { destination: name, path: "/org/freedesktop/FileManager1", interface: name };
  const args = { takes: "ass", args: [[pathToFileURL(path).href], ""] };
  try {
    await bus.call({ ...manager, member: "ShowItems", ...args });
    return true;
  } catch (error) {
    if (error instanceof BusError) return false;
    throw error;
  }
}

const openers = [["xdg-open"], ["gio", "open"]];

/** Uses the first of the programs that is installed. */
async function openWith(
  programs: readonly (readonly string[])[],
  target: string,
  env: NodeJS.ProcessEnv,
): Promise<void> {
  for (const [program = "", ...args] of programs) {
    const failure = await startDetached(program, [...args, target], env);
    if (failure === undefined) return;
    if (failure !== "missing") throw new Error(`${program} could not open ${target} (${failure})`);
  }
  throw new Error(`There is no program to open ${target}`);
}

/**
 * Some openers exit at once, others run as long as the program that they opened, so we don't wait for those.
 * Returns the failure, if there is one.
 */
export function startDetached(
  program: string,
  args: readonly string[],
  env: NodeJS.ProcessEnv,
): Promise<string | undefined> {
  return new Promise((settle) => {
    const child = spawn(program, args, { env, detached: true, stdio: "ignore" });
    const timer = setTimeout(settle, 2_000, undefined);
    child.on("error", () => {
      clearTimeout(timer);
      settle("missing");
    });
    child.on("exit", (code, signal) => {
      clearTimeout(timer);
      settle(code === 0 ? undefined : (signal ?? `code ${code}`));
    });
    child.unref();
  });
}

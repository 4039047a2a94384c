import type { ChildProcess } from "node:child_process";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { waitFor } from "./wait-for.ts";

/**
 * Starts a program that opens a browser with a DevTools port, and connects to it: at once, or after a step
 * that the connection would slow down.
 */
export async function connectBrowser(
  profileFolder: string,
  start: () => ChildProcess,
  afterwards?: () => Promise<unknown>,
): Promise<Browser> {
  await forgetBrowserPort(profileFolder);
  return connectToBrowser(profileFolder, start(), afterwards);
}

const portFileOf = (profileFolder: string) => join(profileFolder, "DevToolsActivePort");

export const forgetBrowserPort = (profileFolder: string) => rm(portFileOf(profileFolder), { force: true });

/** Connects to the browser that is being started with this profile. */
export async function connectToBrowser(
  profileFolder: string,
  program?: ChildProcess,
  afterwards?: () => Promise<unknown>,
): Promise<Browser> {
  // Imported late: it takes as long to load as the browser takes to start.
  const { chromium } = await import("playwright-core");
  const port = await waitFor("the browser", async () => {
    if (program && program.exitCode !== null) throw new Error(`The program ended with ${program.exitCode}.`);
    return (await readFile(portFileOf(profileFolder), "utf8").catch(() => "")).split("\n")[0];
  });
  await afterwards?.();
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
}

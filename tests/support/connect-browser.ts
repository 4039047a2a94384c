import type { ChildProcess } from "node:child_process";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { waitFor } from "./wait-for.ts";

/**
 * Starts a program that opens a browser with a DevTools port, and connects to that: at once, or when
 * something has happened that the connection would slow down.
 */
export async function connectBrowser(
  profileFolder: string,
  start: () => ChildProcess,
  afterwards?: () => Promise<unknown>,
): Promise<Browser> {
  const portFile = join(profileFolder, "DevToolsActivePort");
  await rm(portFile, { force: true });
  const program = start();
  // It takes as long to load as the browser to start.
  const { chromium } = await import("playwright-core");
  const port = await waitFor("the browser", async () => {
    if (program.exitCode !== null) throw new Error(`The program ended with ${program.exitCode}.`);
    return (await readFile(portFile, "utf8").catch(() => "")).split("\n")[0];
  });
  await afterwards?.();
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
}

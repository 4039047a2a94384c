/*
 * Starts the browser with a tiny page on a given display and profile, and connects to it for
 * measuring. The start function notes the time and the child process while connectBrowser runs, so
 * both are read only after the connection stands. The caller owns the profile folder and has to
 * close the window before deleting it.
 */
import { type ChildProcess, spawn } from "node:child_process";
import type { Browser, Page } from "playwright-core";
import { findBrowser } from "../../../src/desktop/chromium/find-browser.ts";
import { connectBrowser } from "../../../tests/support/connect-browser.ts";
import { endingWithUs } from "../../../tests/support/ending-with-us.ts";
import { endProgram } from "../../../tests/support/private-bus.ts";
import { waitFor } from "../../../tests/support/wait-for.ts";
import { windowShown } from "./window-shown.ts";

/** The baseline for the application's window: the same browser with a one-word page. */
export interface EmptyWindow {
  readonly page: Page;
  readonly processId: number;
  /** In epoch milliseconds. */
  readonly startedAt: number;
  close(): Promise<void>;
}

export async function openEmptyWindow(profileFolder: string, display: string): Promise<EmptyWindow> {
  // Port 0 makes the browser pick a free debugging port. Chromium refuses to run as root with its
  // sandbox, hence the extra flag for user 0.
  const flags = [
    "--app=data:text/html,<title>Empty</title>Empty",
    `--user-data-dir=${profileFolder}`,
    "--no-first-run",
    "--remote-debugging-port=0",
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
  ];
  const env = { ...process.env, DISPLAY: display };
  let startedAt = 0;
  let child: ChildProcess | undefined;
  const start = () => {
    // Taken before spawn, so that creating the process counts as part of the start.
    startedAt = Date.now();
    child = spawn(...endingWithUs(findBrowser() ?? "chromium", flags), { env, stdio: "ignore" });
    return child;
  };
  const browser: Browser = await connectBrowser(profileFolder, start, () => windowShown(display, "Empty"));
  // A fresh connection may not list a page yet, so this asks until there is one.
  const page = await waitFor("the empty window", () => browser.contexts()[0]?.pages()[0]);
  return {
    page,
    processId: child?.pid ?? 0,
    startedAt,
    async close() {
      await browser.close();
      if (child) await endProgram(child);
    },
  };
}

import { setTimeout as wait } from "node:timers/promises";
import { runChild } from "../../../src/shared/node/run-child.ts";

/** What a page does in its first moments is over by then. */
const settlingMs = 500;

/** Waits until a window is on the screen and has drawn its page, without touching it. */
export async function windowShown(display: string, title: string): Promise<void> {
  const args = ["search", "--sync", "--onlyvisible", "--name", `^${title}$`];
  await runChild("xdotool", args, { env: { PATH: process.env.PATH, DISPLAY: display } });
  await wait(settlingMs);
}

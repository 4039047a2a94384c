import { setTimeout as wait } from "node:timers/promises";
import { X11Display } from "../../../src/desktop/linux/x11-display.ts";
import { runChild } from "../../../src/shared/node/run-child.ts";

/** What a page does in its first moments is over by then. */
const settlingMs = 500;

/** Waits until a window is on the screen and has drawn its page, without touching it. */
export async function windowShown(display: string, title: string): Promise<void> {
  const args = ["search", "--sync", "--onlyvisible", "--name", `^${title}$`];
  await runChild("xdotool", args, { env: { PATH: process.env.PATH, DISPLAY: display } });
  await wait(settlingMs);
}

const substructureNotify = 1 << 19;

/** Follows when a window last came onto the screen, in epoch milliseconds. A page can paint before that. */
export async function watchScreen(displayName: string) {
  const display = await X11Display.open({ DISPLAY: displayName, XAUTHORITY: process.env.XAUTHORITY });
  if (!display) throw new Error(`The display ${displayName} can't be opened.`);
  let mappedAt = 0;
  display.client.ChangeWindowAttributes(display.root, { eventMask: substructureNotify });
  display.onEvent("MapNotify", () => {
    mappedAt = Date.now();
  });
  return { mappedAt: () => mappedAt, [Symbol.dispose]: () => display.close() };
}

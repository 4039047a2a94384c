import { spawn } from "node:child_process";
import { once } from "node:events";
import { setTimeout as wait } from "node:timers/promises";
import { runChild } from "../../src/shared/node/run-child.ts";
import { endingWithUs } from "./ending-with-us.ts";
import { endProgram } from "./private-bus.ts";

/** A private X11 display with a window manager. */
export interface PrivateDisplay {
  /** Such as ":101". */
  readonly name: string;
  close(): Promise<void>;
}

export async function openPrivateDisplay(size = "1280x800"): Promise<PrivateDisplay> {
  // Without "-noreset" the server resets whenever its last client leaves, and drops one that has just
  // connected.
  const args = ["-displayfd", "1", "-screen", "0", `${size}x24`, "-nolisten", "tcp", "-noreset"];
  const server = spawn(...endingWithUs("Xvfb", args), { stdio: ["ignore", "pipe", "ignore"] });
  const [number] = await Promise.race([
    once(server.stdout, "data"),
    once(server, "exit").then(() => Promise.reject(new Error("The private display could not be started"))),
  ]);
  const name = `:${String(number).trim()}`;
  const manager = spawn(...endingWithUs("openbox", ["--sm-disable"]), {
    stdio: "ignore",
    env: { ...process.env, DISPLAY: name },
  });
  await waitForManager(name);
  return {
    name,
    async close() {
      await endProgram(manager);
      await endProgram(server);
    },
  };
}

/** Windows that open before the manager is ready are placed differently, and some requests get lost. */
async function waitForManager(display: string): Promise<void> {
  const args = ["-display", display, "-root", "_NET_SUPPORTING_WM_CHECK"];
  while (!String((await runChild("xprop", args)).stdout).includes("window id")) await wait(20);
}

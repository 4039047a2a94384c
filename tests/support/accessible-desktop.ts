import type { ChildProcess } from "node:child_process";
import { hasAccessibilityBus } from "../../src/main/computer/helper/availability.ts";
import type { PrivateBus } from "./private-bus.ts";
import { waitFor } from "./wait-for.ts";
import { x11Programs } from "./x11-programs.ts";

/** Adds the accessibility bus to a private desktop. The computer helper is available only where there is one. */
export async function startAccessibility(bus: PrivateBus, displayName: string) {
  const env = { ...bus.env, DISPLAY: displayName, GSETTINGS_BACKEND: "memory" };
  bus.start("/usr/libexec/at-spi-bus-launcher", ["--launch-immediately"], { env });
  await waitFor("the accessibility bus", () => hasAccessibilityBus(env));
  const x11 = x11Programs(displayName);
  return {
    ...x11,
    env,
    /** Returns when the program shows a window. It ends with the bus. */
    async open(program: string, args: readonly string[] = [], more: NodeJS.ProcessEnv = {}) {
      const child: ChildProcess = bus.start(program, args, { env: { ...env, ...more } });
      const pid = child.pid ?? 0;
      await x11.run("xdotool", "search", "--sync", "--onlyvisible", "--pid", pid);
      return { child, pid };
    },
  };
}

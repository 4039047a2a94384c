import { spawn } from "node:child_process";
import { once } from "node:events";
import { openPrivateDisplay } from "../tests/support/private-display.ts";
import { ensureBuilt } from "./build.ts";

/** Opens the application, and ends with it. */
export async function run(): Promise<void> {
  const { main } = await ensureBuilt();
  const display = hasDisplay() ? undefined : await openPrivateDisplay("1600x1000");
  if (display) console.error(`There is no screen here. The window opens on a virtual one, ${display.name}.`);

  // In a process group of its own it doesn't get a terminal's Ctrl+C twice, which would cut its ending short.
  const child = spawn(process.execPath, [main], {
    detached: true,
    stdio: ["ignore", "inherit", "inherit"],
    env: display ? { ...process.env, DISPLAY: display.name } : process.env,
  });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => child.kill(signal));
  const [code] = await once(child, "close");
  await display?.close();
  process.exitCode = code ?? 1;
}

const hasDisplay = () =>
  process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

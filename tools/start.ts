import { spawn } from "node:child_process";
import { once } from "node:events";
import { ensureBuilt } from "./build.ts";

/** Opens the application, and ends with it. */
export async function run(): Promise<void> {
  const { main } = await ensureBuilt();
  // In a process group of its own it doesn't get a terminal's Ctrl+C twice, which would cut its ending short.
  const child = spawn(process.execPath, ["--enable-source-maps", main], {
    detached: true,
    stdio: ["ignore", "inherit", "inherit"],
  });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => child.kill(signal));
  const [code] = await once(child, "close");
  process.exitCode = code ?? 1;
}

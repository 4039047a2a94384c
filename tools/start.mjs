import { spawn } from "node:child_process";
import { once } from "node:events";
import { findBuild } from "./find-build.mjs";
import { importTypeScript } from "./import-typescript.mjs";

/** Opens the application, and ends with it. */
export async function run() {
  const main = findBuild() ?? (await (await importTypeScript("./build.ts")).ensureBuilt()).main;
  const display = hasDisplay() ? undefined : await openDisplay();

  // In a process group of its own it doesn't get a terminal's Ctrl+C twice, which would cut its ending short.
  const child = spawn(process.execPath, [main], {
    detached: true,
    stdio: ["ignore", "inherit", "inherit"],
    env: display ? { ...process.env, DISPLAY: display.name } : process.env,
  });
  for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM", "SIGHUP"])) {
    process.on(signal, () => child.kill(signal));
  }
  const [code] = await once(child, "close");
  await display?.close();
  process.exitCode = code ?? 1;
}

const hasDisplay = () =>
  process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

async function openDisplay() {
  const { openPrivateDisplay } = await importTypeScript("../tests/support/private-display.ts");
  const display = await openPrivateDisplay("1600x1000");
  console.error(`There is no screen here. The window opens on a virtual one, ${display.name}.`);
  return display;
}

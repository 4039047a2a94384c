/*
 * Starts the application and takes over its exit code, with a virtual screen on a Linux machine
 * that has none. That screen has to outlast the application, so it is closed only after
 * runApplication returns.
 */
import { findBuild } from "./find-build.mjs";
import { importTypeScript } from "./import-typescript.mjs";
import { runApplication } from "./run-application.mjs";

/** Opens the application, and ends with it. */
export async function run() {
  // The TypeScript build tool is loaded only when findBuild has no result.
  const main = findBuild() ?? (await (await importTypeScript("./build.ts")).ensureBuilt()).main;
  const display = hasDisplay() ? undefined : await openDisplay();

  const code = await runApplication(main, display ? { ...process.env, DISPLAY: display.name } : process.env);
  await display?.close();
  process.exitCode = code;
}

const hasDisplay = () =>
  process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

async function openDisplay() {
  const { openPrivateDisplay } = await importTypeScript("../tests/support/private-display.ts");
  const display = await openPrivateDisplay("1600x1000");
  console.error(`There is no screen here. The window opens on a virtual one, ${display.name}.`);
  return display;
}

import { spawn } from "node:child_process";
import { once } from "node:events";

/**
 * Runs the application's main program and returns its exit code. Ctrl+C reaches it exactly once, so that it
 * can save before it ends.
 *
 * @param {string} main
 * @param {NodeJS.ProcessEnv} env
 * @returns {Promise<number>}
 */
export async function runApplication(main, env) {
  // On Windows `kill` terminates at once. There the application shares our console, and hears Ctrl+C from
  // that. Elsewhere it has a process group of its own, and gets its signals from us.
  const sharesConsole = process.platform === "win32";
  const child = spawn(process.execPath, [main], {
    detached: !sharesConsole,
    stdio: ["ignore", "inherit", "inherit"],
    env,
  });
  for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM", "SIGHUP"])) {
    process.on(signal, () => sharesConsole || child.kill(signal));
  }
  const [code] = await once(child, "close");
  return code ?? 1;
}

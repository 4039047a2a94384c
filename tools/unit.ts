import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";

/** Runs unit tests alone: npm run unit -- PATH [OPTIONS OF VITEST] */
export async function run(args: readonly string[]): Promise<void> {
  const vitest = join(import.meta.dirname, "../node_modules/vitest/vitest.mjs");
  const child = spawn(process.execPath, [vitest, "run", "--project", "unit", ...args], { stdio: "inherit" });
  const [code] = await once(child, "close");
  process.exitCode = code ?? 1;
}

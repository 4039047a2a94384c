/*
 * Runs type check, lint, the search for unused code and the tests side by side, then prints the
 * output of what failed and a table of times. The tests wait for a build only if the chosen ones
 * use the application, and a failed build takes their place in the table. Missing translations are
 * listed but leave the exit code alone.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { ensureBuilt } from "./build.ts";
import { chosenTests } from "./chosen-tests.mjs";
import { listMissingTranslations } from "./locales/check.ts";

const root = join(import.meta.dirname, "..");
const programs = join(root, "node_modules/.bin");

interface Check {
  readonly name: string;
  readonly hasPassed: boolean;
  readonly seconds: number;
  readonly output: string;
}

/** Runs all checks that a change must pass. Arguments choose tests, as for vitest. */
export async function run(args: readonly string[]): Promise<void> {
  const types = check("Types", ["tsc"]);
  const lint = check("Lint", [
    "biome",
    "check",
    "--error-on-warnings",
    `--colors=${process.stdout.isTTY ? "force" : "off"}`,
  ]);
  const unused = check("Unused", ["knip", "--no-progress"]);
  const built = chosenTests(args).useApplication ? ensureBuilt() : Promise.resolve();
  // The second handler sees only a failed build, so the other checks still finish and report.
  const tests = built.then(
    () => check("Tests", ["vitest", "run", ...args], "shown"),
    (error: Error): Check => ({ name: "Build", hasPassed: false, seconds: 0, output: error.message }),
  );

  const checks = await Promise.all([types, lint, unused, tests]);
  for (const { hasPassed, output } of checks) if (!hasPassed && output) console.log(`\n${output.trim()}`);
  const missing = await listMissingTranslations();
  if (missing.length > 0) console.log(`\nTexts to translate before a release:\n${missing.join("\n")}`);
  console.log();
  for (const { name, hasPassed, seconds } of checks) {
    console.log(`${name.padEnd(6)} ${hasPassed ? "passed" : "FAILED"}  ${seconds.toFixed(1).padStart(5)} s`);
  }
  process.exitCode = checks.every((check) => check.hasPassed) ? 0 : 1;
}

async function check(name: string, [program = "", ...args]: string[], output?: "shown"): Promise<Check> {
  const started = performance.now();
  // With "shown", output goes straight to the terminal and the child's streams are null, so
  // nothing is collected and run doesn't print it twice.
  const child = spawn(join(programs, program), args, {
    cwd: root,
    stdio: output === "shown" ? ["ignore", "inherit", "inherit"] : ["ignore", "pipe", "pipe"],
  });
  const chunks: Buffer[] = [];
  child.stdout?.on("data", (chunk: Buffer) => chunks.push(chunk));
  child.stderr?.on("data", (chunk: Buffer) => chunks.push(chunk));
  // "close" comes after the output streams have ended, unlike "exit", so chunks is complete.
  const [code] = await once(child, "close");
  const seconds = (performance.now() - started) / 1000;
  return { name, hasPassed: code === 0, seconds, output: Buffer.concat(chunks).toString() };
}

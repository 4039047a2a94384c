/*
 * Installs the packages if node_modules is absent, then runs type check, lint and tests in turn,
 * stopping at the first failure with its exit status.
 */
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";

if (!existsSync("node_modules")) spawnSync("npm", ["ci"], { stdio: "inherit" });

const steps = [
  ["types", "npx", ["tsc"]],
  ["lint", "npx", ["biome", "check", "--error-on-warnings"]],
  ["tests", "npx", ["vitest", "run"]],
];

for (const [name, program, args] of steps) {
  console.log(`\n${name}`);
  const { status } = spawnSync(program, args, { stdio: "inherit" });
  // A program ended by a signal has a null status, which becomes 1.
  if (status !== 0) process.exit(status ?? 1);
}

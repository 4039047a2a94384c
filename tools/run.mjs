// Carries out a command of the project: "npm run NAME" calls `run` of tools/NAME.ts, after the machine
// has got what it needs.
import { setUp } from "./setup.mjs";

const [name = "", ...args] = process.argv.slice(2);
setUp({ forTests: name !== "start" });
const { register } = await import("tsx/esm/api");
register();
const { BuildFailure } = await import("./build.ts");
const { run } = await import(`./${name}.ts`);
try {
  await run(args);
} catch (error) {
  console.error(error instanceof BuildFailure ? error.message : error);
  process.exitCode = 1;
}

// Carries out a command of the project: "npm run NAME" calls `run` of tools/NAME, after the machine
// has got what it needs.
import { BuildFailure } from "./find-build.mjs";
import { importTypeScript } from "./import-typescript.mjs";
import { setUp } from "./setup.mjs";

const [name = "", ...args] = process.argv.slice(2);

// npm runs us through a shell, which does not forward the signal when npm is terminated.
const parent = process.ppid;
setInterval(() => {
  if (process.ppid !== parent) process.kill(process.pid, "SIGTERM");
}, 500).unref();

setUp(name, args);
try {
  const { run } = name === "start" ? await import("./start.mjs") : await importTypeScript(`./${name}.ts`);
  await run(args);
} catch (error) {
  const isForPerson =
    error instanceof BuildFailure ||
    (error instanceof TypeError && "code" in error && String(error.code).startsWith("ERR_PARSE_ARGS_"));
  console.error(isForPerson ? error.message : error);
  process.exitCode = 1;
}

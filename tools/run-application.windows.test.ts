/*
 * Checks that runApplication lets a program finish saving after Ctrl+C and passes on its exit
 * code. A launcher process starts a small program that raises the console event itself, saves half
 * a second later and ends with 7.
 */
import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { runChild } from "../src/shared/node/run-child.ts";

test("Ctrl+C in the console lets the application save before it ends", async () => {
  const folder = await mkdtemp(join(tmpdir(), "start-"));
  const [main, saved] = [join(folder, "main.cjs"), join(folder, "saved")];
  // The path of koffi is resolved here, because the program lies in a temporary folder from which
  // the package would not be found.
  await writeFile(
    main,
    `const running = setInterval(() => {}, 1000);
    process.on("SIGINT", () => setTimeout(() => {
      require("node:fs").appendFileSync(${JSON.stringify(saved)}, "saved");
      process.exitCode = 7;
      clearInterval(running);
    }, 500));
    const kernel32 = require(${JSON.stringify(createRequire(import.meta.url).resolve("koffi"))}).load("kernel32.dll");
    kernel32.func("int GenerateConsoleCtrlEvent(uint, uint)")(0, 0);`,
  );
  const launcher = `import { runApplication } from ${JSON.stringify(new URL("run-application.mjs", import.meta.url).href)};
    process.exitCode = await runApplication(${JSON.stringify(main)}, process.env);`;
  // A hidden child gets a console of its own, so that the keys don't reach the test runner.
  const { code, stderr } = await runChild(process.execPath, ["--input-type=module", "-e", launcher], {
    timeoutMs: 40_000,
  });
  expect([code, stderr.toString()]).toEqual([7, ""]);
  // The program appends, so a Ctrl+C that arrived twice would leave "savedsaved" and fail here.
  expect(await readFile(saved, "utf8")).toBe("saved");
});

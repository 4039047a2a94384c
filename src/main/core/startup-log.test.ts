/*
 * Writes a log that is already too long to a temporary folder, then checks which starts survive
 * one more write.
 */
import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { StartupLog } from "./startup-log.ts";

test("the log keeps the last 50 starts", async () => {
  const folder = await mkdtemp(join(tmpdir(), "startup-log-"));
  const earlier = Array.from({ length: 60 }, (_, number) => `start ${number}`);
  // The additional empty line at the end must not count as a start.
  await writeFile(join(folder, "startup.log"), `${earlier.join("\n")}\n\n`);
  const log = new StartupLog();
  log.mark("main module loaded");
  log.mark("ready");
  await log.write(folder);
  const lines = (await readFile(join(folder, "startup.log"), "utf8")).trimEnd().split("\n");
  expect(lines).toHaveLength(50);
  // Of `start 0` to `start 59` the newest 49 stay, which leaves room for the new line.
  expect(lines[0]).toBe("start 11");
  expect(lines.at(-1)).toMatch(/^\d{4}-\S+Z main module loaded=\d+\.\d\ds · ready=\d+\.\d\ds$/);
});

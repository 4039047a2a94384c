/*
 * Runs `ErrorLog` on real temporary folders and reads back the files it leaves. `add` only queues
 * a write, so the tests await `flush` before they look at the disk.
 */
import { mkdtemp, readdir, readFile, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { ErrorLog } from "./error-log.ts";

test("an entry holds neither the gateway's key nor what looks like a credential", async () => {
  const folder = await mkdtemp(join(tmpdir(), "logs-"));
  const log = new ErrorLog(folder);
  log.mask(() => "plainword");
  log.add("Refused plainword with Bearer abcdefgh12345");
  await log.flush();
  expect(await readFile(join(folder, "errors.log"), "utf8")).toMatch(/Z Refused … with Bearer \[gizli\]\n$/);
});

test("the log stays bounded and keeps the latest entries", async () => {
  const folder = await mkdtemp(join(tmpdir(), "logs-"));
  const log = new ErrorLog(folder);
  // At roughly 8,000 bytes an entry, a file is renamed after about 66 of them, so 300 entries
  // replace "errors.1.log" several times. Flushing each time keeps entries from being dropped as
  // too many waiting.
  for (let entry = 0; entry < 300; entry++) {
    log.add(`${entry} ${"x ".repeat(10_000)}`);
    await log.flush();
  }
  const files = (await readdir(folder)).sort();
  expect(files).toEqual(["errors.1.log", "errors.log"]);
  for (const file of files) expect((await stat(join(folder, file))).size).toBeLessThan(600_000);
  expect(await readFile(join(folder, "errors.log"), "utf8")).toContain("Z 299 x");
});

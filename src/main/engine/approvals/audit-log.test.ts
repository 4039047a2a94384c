/*
 * Runs the audit log against a real file in a fresh temporary folder, from before the first write,
 * through a damaged line, to a deleted file.
 */
import { appendFile, mkdtemp, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { AuditEntry } from "../../../shared/threads/audit-log.ts";
import { AuditLog } from "./audit-log.ts";

const entry = (detail: string): AuditEntry => ({
  at: new Date(0).toISOString(),
  threadId: "",
  title: "",
  project: "",
  mode: "",
  tool: "run_commands",
  detail,
  decision: "allowed",
});

test("entries are kept in order, for the person alone, and a broken line spoils no other", async () => {
  const log = new AuditLog(await mkdtemp(join(tmpdir(), "audit-")));
  expect(await log.info()).toEqual({ path: log.path, entries: 0, bytes: 0 });
  expect(await log.entries()).toEqual([]);

  const details = Array.from({ length: 20 }, (_, index) => String(index));
  // Nothing is awaited between the appends: each write is chained to the one before, and `entries`
  // waits for that chain before it reads.
  for (const detail of details) log.append(entry(detail));
  expect((await log.entries()).map(({ detail }) => detail)).toEqual(details);
  expect((await stat(log.path)).mode & 0o777).toBe(0o600);

  // Adds an empty line and a cut-off record. `info` counts lines that aren't blank, 20 + 1 = 21,
  // while `entries` drops both.
  await appendFile(log.path, '\n{"at":');
  expect(await log.info()).toMatchObject({ entries: 21, bytes: (await stat(log.path)).size });
  expect(await log.entries()).toHaveLength(20);

  await rm(log.path);
  log.append(entry("again"));
  expect(await log.info()).toMatchObject({ entries: 1 });
});

import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect } from "vitest";
import type { ThreadState } from "../src/shared/threads/thread.ts";
import { demoFolder, takeTour } from "../tools/demo/tour.ts";
import { demoProject, demoReplies } from "../tools/gateway/demo-agent.ts";
import { test } from "./support/test.ts";

test("a person signs in, has a fault corrected step by step, and takes that back", async ({ driving }) => {
  const { application, gateway } = driving;
  gateway.answer(...demoReplies);
  const path = "src/basket.js";
  const before = demoProject[path] ?? "";
  const after = before.replace("item.price,", "item.price * item.quantity,");

  const contents = new Set<string>();
  for await (const _ of takeTour(driving)) {
    contents.add(await readFile(join(demoFolder(driving), path), "utf8").catch(() => before));
  }
  expect([...contents]).toEqual([before, after]);
  expect(await readFile(join(demoFolder(driving), path), "utf8")).toBe(before);

  const tasks = join(application.dataFolder, "threads");
  const [name = ""] = await readdir(tasks);
  const readTask = async (): Promise<ThreadState> => JSON.parse(await readFile(join(tasks, name), "utf8"));
  await expect
    .poll(async () => (await readTask()).items[0])
    .toMatchObject({ kind: "user", files: [path], run: { undone: true, files: [{ path, status: "M" }] } });
  const { items, running } = await readTask();
  expect(running).toBe(false);
  const calls = items.flatMap((item) => (item.kind === "tool" ? [`${item.toolName} ${item.status}`] : []));
  expect(calls).toEqual(["read_files done", "run_commands error", "apply_patch done", "run_commands done"]);
});

/*
 * Runs the demo tour with prepared answers from the gateway and notes how one project file changes
 * along the way. The outcome is then checked in the file's sequence of contents, in git on both
 * the remote and the working copy, and in the task saved in the data folder.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect } from "vitest";
import type { ThreadState } from "../src/shared/threads/thread.ts";
import { demoFolder, demoRemote, takeTour } from "../tools/demo/tour.ts";
import { demoProject, demoReplies } from "../tools/gateway/demo-agent.ts";
import { git } from "./support/create-project.ts";
import { test } from "./support/test.ts";

test("a person signs in, has a fault corrected step by step, undoes and redoes it, and pushes it", async ({
  driving,
}) => {
  const { application, gateway } = driving;
  gateway.answer(...demoReplies);
  const path = "src/basket.js";
  const before = demoProject[path] ?? "";
  const after = before.replace("item.price,", "item.price * item.quantity,");

  const contents = [before];
  // The file is read at every stop of the tour. A failed read counts as the starting text, so it
  // adds nothing. Comparing with the last entry alone lets undo and redo add texts already seen,
  // which gives before, after, before, after.
  for await (const _ of takeTour(driving)) {
    const content = await readFile(join(demoFolder(driving), path), "utf8").catch(() => before);
    if (content !== contents.at(-1)) contents.push(content);
  }
  expect(contents).toEqual([before, after, before, after]);
  const remote = demoRemote(driving);
  expect(await git(remote, "log", "--format=%s")).toBe("Count the quantity of each item in the total\nfirst");
  expect(await git(remote, "show", `HEAD:${path}`)).toBe(after.trimEnd());
  expect(await git(demoFolder(driving), "status", "--porcelain")).toBe("");

  const tasks = join(application.dataFolder, "threads");
  const [name = ""] = await readdir(tasks);
  const readTask = async (): Promise<ThreadState> => JSON.parse(await readFile(join(tasks, name), "utf8"));
  // Polled because the saved task may lag behind the end of the tour.
  await expect
    .poll(async () => (await readTask()).items[0])
    .toMatchObject({ kind: "user", files: [path], run: { files: [{ path, status: "M" }] } });
  const { items, running } = await readTask();
  expect(running).toBe(false);
  const calls = items.flatMap((item) => (item.kind === "tool" ? [`${item.toolName} ${item.status}`] : []));
  expect(calls).toEqual(["read_files done", "run_commands error", "apply_patch done", "run_commands done"]);
});

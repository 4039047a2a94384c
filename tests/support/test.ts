import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test as base } from "vitest";
import { startDriving } from "./driving.ts";

/**
 * A test of the whole application. The tests of a file share one application and one gateway, which start
 * with the first of them; each test has a folder of its own. When one fails, pictures of the windows stay
 * in the folder "pictures".
 */
export const test = base
  // biome-ignore lint/correctness/noEmptyPattern: the pattern tells vitest what a fixture needs.
  .extend("driving", { scope: "file" }, async ({}, { onCleanup }) => {
    const driving = await startDriving();
    onCleanup(() => driving[Symbol.asyncDispose]());
    return driving;
  })
  .extend("application", { scope: "file" }, ({ driving }) => driving.application)
  .extend("gateway", { scope: "file" }, ({ driving }) => driving.gateway)
  // biome-ignore lint/correctness/noEmptyPattern: as above.
  .extend("folder", async ({}, { onCleanup }) => {
    const folder = await mkdtemp(join(tmpdir(), "tavrino-"));
    onCleanup(() => rm(folder, { recursive: true, force: true }));
    return folder;
  })
  // A task that is stopped before its request leaves would pass its reply on to the next test.
  .extend("leftovers", { auto: true }, ({ gateway }, { onCleanup }) => {
    onCleanup(() => gateway.forgetReplies());
  })
  .extend("pictures", { auto: true }, ({ application, task, onTestFailed }) => {
    onTestFailed(async () => {
      await application.savePictures(task.name);
    });
  });

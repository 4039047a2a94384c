/*
 * Checks when `ThreadRecords` pushes and writes changes, and that a failed write is made up for
 * later. The disk is a set of stub functions and the windows are an array of updates, so both can
 * be counted.
 */
import { expect, test, vi } from "vitest";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import type { ThreadFiles } from "../../core/store/thread-files.ts";
import { createThread } from "./create-thread.ts";
import { ThreadRecords } from "./thread-records.ts";

function openRecords(saveThread: ThreadFiles["saveThread"]) {
  const updates: UpdateMessage[] = [];
  const files = {
    saveThread,
    loadThread: async () => undefined,
    listThreads: async () => [],
    trashThread: async () => {},
  };
  const records = new ThreadRecords(files, (update) => updates.push(update));
  const request = {
    projectPath: "/p",
    prompt: "Go",
    modelId: "m",
    mode: "ask",
    effort: "auto",
    budgetUsd: null,
  } as const;
  return { records, updates, thread: createThread(records, request) };
}

test("changes go to the windows every 50 ms and to the disk every second", async () => {
  vi.useFakeTimers();
  const saveThread = vi.fn(async () => {});
  const { records, updates, thread } = openRecords(saveThread);
  // 300 notices, 10 ms apart. The first of each batch starts the 50 ms timer, which gives 3,000 /
  // 50 = 60 pushes. The first push, at 50 ms, starts the one-second timer, so writes come at about
  // 1,050 and 2,050 ms and the next would be due after the loop.
  for (let time = 0; time < 3_000; time += 10) {
    thread.addNotice(`${time}`);
    await vi.advanceTimersByTimeAsync(10);
  }
  vi.useRealTimers();
  expect(updates).toHaveLength(60);
  expect(saveThread).toHaveBeenCalledTimes(2);
  thread.addNotice("last");
  await records.flush();
  expect(saveThread).toHaveBeenLastCalledWith(thread.state);
});

test("what could not be written is written at the end", async () => {
  const complaints = vi.spyOn(console, "error").mockImplementation(() => {});
  const saveThread = vi.fn(async () => {}).mockRejectedValueOnce(new Error("The disk is full."));
  const { records, thread } = openRecords(saveThread);
  thread.addNotice("important");
  // The rejected write doesn't make `flush` reject; it marks the thread as unsaved again, which
  // the next `flush` picks up.
  await records.flush();
  expect(complaints).toHaveBeenCalled();
  await records.flush();
  expect(saveThread).toHaveBeenCalledTimes(2);
  // The notice that saving works again is one more change.
  await records.flush();
  // Nothing has changed since the third write, so this one must not write again.
  await records.flush();
  expect(saveThread).toHaveBeenCalledTimes(3);
  expect(records.hasUnsaved).toBe(false);
});

/*
 * Checks how schedules and hooks are created, changed, switched off and removed, each test in a
 * store of its own. The first test writes the state of a run and then edits the schedule several
 * times, to see which parts of that state survive.
 */
import { expect, test } from "vitest";
import { openTestStore } from "./testing/open-test-store.ts";

test("a changed schedule keeps its runs, and its thread as long as it goes on with one", async () => {
  const store = await openTestStore();
  // A schedule is accepted only for a listed project, as the rejected "/q" below shows.
  await store.addProject("/p");
  const input = {
    name: "n",
    projectPath: "/p",
    prompt: "x",
    frequency: "hourly",
    target: "dedicated_thread",
  };
  const { id, nextRunAt } = await store.upsertSchedule(input);
  expect(nextRunAt).toBeGreaterThan(Date.now());
  const run = { id: "r", scheduledFor: 1, startedAt: 1, outcome: "done" } as const;
  // Takes the scheduler's part: this state isn't in the input of the later edits, so it has to
  // come from the stored schedule.
  await store.updateScheduleState(id, { dedicatedThreadId: "t", lastRunAt: 1, history: [run] });

  const state = { lastRunAt: 1, history: [run] };
  // A paused schedule keeps its thread and its runs but has no next time.
  const paused = await store.upsertSchedule({ ...input, id, enabled: false });
  expect(paused).toMatchObject({ ...state, id, dedicatedThreadId: "t", nextRunAt: null });
  expect(await store.toggleSchedule(id, true)).toBe(true);
  expect(store.getSchedule(id)?.nextRunAt).toBe(nextRunAt);
  // Without a dedicated thread to go on with, the thread is forgotten, while the runs stay.
  const changed = await store.upsertSchedule({ ...input, id, target: "new_thread" });
  expect(changed).toMatchObject(state);
  expect(changed).not.toHaveProperty("dedicatedThreadId");

  await expect(store.upsertSchedule({ ...input, projectPath: "/q" })).rejects.toThrow(
    "Select a valid project.",
  );
  expect(await store.removeSchedule(id)).toBe(true);
  expect(await store.toggleSchedule(id, true)).toBe(false);
});

test("a hook is kept for all projects or one that is listed", async () => {
  const store = await openTestStore();
  // The "*" is accepted although no project with that path is listed.
  const input = { projectPath: "*", event: "after_edit", command: "x", timeoutSec: 5, enabled: true };
  const { id } = await store.upsertHook(input);
  // The same id replaces the first hook, so the list below holds one.
  await store.upsertHook({ ...input, id, command: "y" });
  await store.toggleHook(id, false);
  expect(store.hooks()).toEqual([{ ...input, id, command: "y", enabled: false }]);
  await expect(store.upsertHook({ ...input, projectPath: "/q" })).rejects.toThrow("Select a valid project.");
  await expect(store.upsertHook({ ...input, timeoutSec: 0 })).rejects.toThrow("Timeout must be");
  expect(await store.removeHook(id)).toBe(true);
  expect(await store.removeHook(id)).toBe(false);
});

/*
 * Runs a test engine with scripted replies and looks at what happens around the end of a run:
 * checks that start another run, snapshots before and after, the plan taken from an answer, and a
 * stop or a closed app. Runs continue in the background after startThread and send, so the tests
 * wait for a state of the thread before they act or compare. Hooks, limits and snapshots are
 * replaced where a test has to control their timing or results.
 */
import { expect, test } from "vitest";
import { closedGate } from "../../../tools/gateway/gate.ts";
import { openTestStore } from "../core/store/testing/open-test-store.ts";
import type { CheckRound } from "./checks/check-round.ts";
import type { RunHooks } from "./engine-parts.ts";
import { Snapshots } from "./snapshots/snapshots.ts";
import { linesOf, openTestEngine } from "./testing/open-test-engine.ts";

const edit = { toolCalls: [{ name: "editor", input: { path: "a.txt", old_text: "one", new_text: "two" } }] };

const firstRound: CheckRound = {
  round: 1,
  prompt: "Mend it",
  errorCount: 1,
  errorSummary: "a.txt: 1",
  changedFiles: ["a.txt"],
};

test("checks look at the changes of every run, and what they find is mended before it ends", async () => {
  const rounds: (number | undefined)[] = [];
  const hooks: RunHooks = {
    hooksFor: () => ({}),
    async checkRun(_thread, run) {
      const { round } = run.checkRound ?? {};
      rounds.push(round);
      // Only a run without a check round gets findings. Each message therefore leads to two runs,
      // its own and the mending one, and the checks can't go on forever.
      return round === undefined ? firstRound : undefined;
    },
  };
  // The first run uses two replies, the tool call and the answer after it. The three later runs
  // use one each.
  const { engine, request, seen, send, outcomes, notices } = await openTestEngine({
    replies: [edit, { text: "Changed." }, { text: "Mended." }, { text: "Again." }, { text: "Mended again." }],
    overrides: { hooks },
  });
  const threadId = await engine.startThread(request());
  // The count is needed besides running: the fifth item is the answer of the mending run. The
  // second wait asks for more than eight in the same way, since the second message adds four.
  await seen(threadId, ({ running, items }) => !running && items.length > 4);
  await send(threadId, "Again");
  const thread = await seen(threadId, ({ running, items }) => !running && items.length > 8);
  expect(linesOf(thread)).toEqual([
    ...["user Do it", "tool editor done", "assistant Changed.", "user Mend it", "assistant Mended."],
    ...["user Again", "assistant Again.", "user Mend it", "assistant Mended again."],
  ]);
  expect(rounds).toEqual([undefined, 1, undefined, 1]);
  expect(outcomes.map(({ outcome }) => outcome)).toEqual(["done", "done", "done", "done"]);
  // The person is notified only when the task has really finished.
  expect(notices).toHaveLength(2);
});

test("a task that is stopped just as its checks begin another run has not failed", async () => {
  const gate = closedGate();
  let begun = 0;
  const { engine, request, idle, notices } = await openTestEngine({
    replies: [{ text: "Changed." }],
    overrides: {
      hooks: {
        hooksFor: () => ({}),
        checkRun: async () => firstRound,
      },
      limits: {
        async assertMayWork() {
          // The first run passes at once. The second, which the checks start, waits here, so that
          // the stop comes before it may work.
          if (++begun > 1) await gate.opened;
        },
        enforce() {},
      },
    },
  });
  const threadId = await engine.startThread(request());
  await expect.poll(() => begun).toBe(2);
  await engine.stopThread(threadId);
  // Opened only after the stop, so that the waiting run continues and has to notice that it is
  // over. Its message "Mend it" must not appear in the thread.
  gate.open();
  expect(linesOf(await idle(threadId))).toEqual(["user Do it", "assistant Changed.", "notice Stopped."]);
  await expect.poll(() => notices).toMatchObject([{ kind: "done" }]);
  expect((await engine.getThread(threadId))?.items.at(-1)).toMatchObject({ tone: "info" });
});

test("a run keeps the folder's state before and after it, also when it is stopped", async () => {
  const taken: string[] = [];
  // The first run takes two replies. The third never arrives, which keeps the second run at work
  // until it is stopped.
  const { engine, request, seen, send } = await openTestEngine({
    replies: [edit, { text: "Changed." }, { waitMs: Number.POSITIVE_INFINITY }],
    overrides: {
      snapshots: {
        // push returns the new length, so the snapshots are named "1", "2" and so on, while taken
        // keeps the first word of each message.
        snapshot: async (_folder, message) => `${taken.push(message.split(" ")[0] ?? "")}`,
        diff: async () => "",
        changedRepositories: async () => [],
        discard: async () => {},
        ownChanges: async (_folder: string, base: string) => ({ base, inDoubt: [] }),
        changes: async () => [{ path: "a.txt", status: "M", additions: 1, deletions: 1 }],
      },
    },
  });
  const threadId = await engine.startThread(request());
  const first = await seen(threadId, ({ running }) => !running);
  expect(first.items[0]).toMatchObject({ run: { before: "1", after: "2", files: [{ path: "a.txt" }] } });
  // One addition and one deletion make two changed lines.
  expect(first.summary.stats).toMatchObject({ lines: 2, log: [{ lines: 2, files: 1 }] });
  await send(threadId, "Wait");
  // The first run used up "1" and "2", so "3" shows that the second has its first snapshot.
  // Stopping it earlier could leave nothing to compare.
  await seen(threadId, ({ items }) => items.some((item) => item.kind === "user" && item.run?.before === "3"));
  await engine.stopThread(threadId);
  await seen(threadId, ({ items }) => items.some((item) => item.kind === "user" && item.run?.after === "4"));
  expect(taken).toEqual(["before", "after", "before", "after"]);
});

test("the steps of an answer in plan mode are the task's plan", async () => {
  const text = "I would:\n\n1. Read the **code**\n   - all of it\n2. Change `a.txt`\n";
  const { engine, request, idle } = await openTestEngine({ replies: [{ text }] });
  const { plan } = await idle(await engine.startThread(request({ mode: "plan" })));
  // The marks for bold and code are gone from the titles, the sentence before the list is no step,
  // and the nested line becomes the detail of the step above it.
  expect(plan).toEqual([
    { title: "Read the code", status: "pending", detail: " - all of it" },
    { title: "Change a.txt", status: "pending" },
  ]);
});

test("a closed application says so in its running tasks", async () => {
  const first = await openTestEngine({ replies: [{ text: "So far", breakAfter: 6, breakBy: "silence" }] });
  const threadId = await first.engine.startThread(first.request());
  // The second item is the streamed answer, so there is text to keep when the engine is disposed
  // of.
  await first.seen(threadId, ({ items }) => items.length > 1);
  await first.engine.dispose();
  // A new engine on the same user data sees only what the first one has stored.
  const { engine } = await openTestEngine({ userData: first.settings.userData, gateway: first.gateway });
  const thread = await engine.getThread(threadId);
  expect(thread && linesOf(thread)).toEqual(["user Do it", "assistant So far", "notice The app was closed."]);
  expect(thread).toMatchObject({ running: false, summary: { stats: { runs: 1 } } });
});

test("a run whose last snapshot the application's end interrupts keeps its first one", async () => {
  const ending = new AbortController();
  const snapshots = new Snapshots({
    settings: await openTestStore(),
    trash: async () => {},
    signal: ending.signal,
  });
  const { engine, request, seen } = await openTestEngine({
    replies: [{ waitMs: Number.POSITIVE_INFINITY }],
    overrides: { snapshots },
  });
  const threadId = await engine.startThread(request());
  // The run field appears with the first snapshot. Aborting before that would leave none to keep.
  await seen(threadId, ({ items }) => items.some((item) => item.kind === "user" && item.run));
  // Aborted before dispose, so that the snapshot at the run's end can no longer complete.
  ending.abort();
  await engine.dispose();
  expect((await engine.getThread(threadId))?.items).toMatchObject([
    { run: { before: expect.any(String) } },
    { text: "The app was closed." },
  ]);
});

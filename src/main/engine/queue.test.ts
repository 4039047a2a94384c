/*
 * Tests what becomes of messages that arrive while a task runs, as it ends, or after it was
 * stopped. The test engine gets scripted replies, and gates or replaced parts hold a run at a
 * chosen moment while the test changes the queue. The lines of the thread then show what reached
 * the agent and in which order. Polling for a state or a count comes before a step that depends on
 * that moment.
 */
import { expect, test } from "vitest";
import { closedGate } from "../../../tools/gateway/gate.ts";
import type { ThreadState } from "../../shared/threads/thread.ts";
import { linesOf, openTestEngine } from "./testing/open-test-engine.ts";

/**
 * A thread without a queue reads as an empty one.
 */
const queued = ({ queue = [] }: ThreadState) => queue.map(({ prompt }) => prompt);
/**
 * A reply that does not end before the given promise resolves. With a gate that is never opened,
 * the agent stays at work until it is stopped.
 */
const working = (endsAfter: Promise<void>) => ({ text: "Working on it.", endsAfter });

test("messages that wait are sent one after another once the agent has had its last word", async () => {
  const gate = closedGate();
  const { engine, request, seen, send, updates } = await openTestEngine({
    replies: [working(gate.opened), { text: "Second." }, { text: "Third." }],
  });
  const threadId = await engine.startThread(request({ prompt: "One" }));
  // A message without a delivery is refused during a run.
  await expect(send(threadId, "Now")).rejects.toThrow("The agent is still running.");
  await send(threadId, "Three", { delivery: "queue" });
  await send(threadId, "Two", { delivery: "queue" });
  const [three] = (await engine.getThread(threadId))?.queue ?? [];
  // The queue is Three, Two. Position 5 lies beyond its end, and the message is expected to land
  // last.
  await engine.moveQueuedMessage(threadId, three?.id ?? "", 5);
  // The blanks around the text should be gone when it is sent.
  await engine.updateQueuedMessage(threadId, three?.id ?? "", " Three! ");
  gate.open();

  const thread = await seen(threadId, (state) => linesOf(state).includes("assistant Third."));
  expect(linesOf(thread)).toEqual([
    ...["user One", "assistant Working on it."],
    ...["user Two", "assistant Second."],
    ...["user Three!", "assistant Third."],
  ]);
  expect(queued(thread)).toEqual([]);

  // At no moment would quitting have lost a message.
  const places = updates.flatMap((update) =>
    update.type === "thread"
      ? [queued(update.state).includes("Two") || linesOf(update.state).includes("user Two")]
      : [],
  );
  // From the first update that shows "Two", it must be in the queue or in the thread each time.
  // Had it never shown up, indexOf would give -1, and the slice would hold the last false.
  expect(places.slice(places.indexOf(true))).not.toContain(false);
});

test("a message that is queued just after the end of the run is sent all the same", async () => {
  const { engine, request, idle, seen, send } = await openTestEngine({
    replies: [{ text: "One." }, { text: "Two." }],
  });
  const threadId = await engine.startThread(request());
  await idle(threadId);
  // The run is over, so its end can no longer set the queue going; queueing has to do that itself.
  await send(threadId, "Two", { delivery: "queue" });
  await seen(threadId, (state) => linesOf(state).includes("assistant Two."));
});

test("what is queued just after a stop waits for the person, who can send any of it", async () => {
  const { engine, request, seen, send, gateway } = await openTestEngine({
    replies: [working(closedGate().opened)],
  });
  const threadId = await engine.startThread(request({ prompt: "One" }));
  // A second item means that the agent has begun to answer, so the stop hits a run at work.
  await seen(threadId, ({ items }) => items.length > 1);
  await engine.stopThread(threadId);
  await send(threadId, "Two", { delivery: "queue" });
  await send(threadId, "Three", { delivery: "queue" });
  const { queue, queuePaused } = (await engine.getThread(threadId)) ?? {};
  expect(queuePaused).toBe(true);
  // Scripted only now, so an answer exists just for the message that the person sends.
  gateway.answer({ text: "Third." });
  // Picks "Three", the second in the queue. "Two" must stay behind, as sending one message does
  // not resume the rest.
  await engine.sendQueuedMessageNow(threadId, queue?.[1]?.id ?? "");
  const thread = await seen(
    threadId,
    (state) => !state.running && linesOf(state).includes("assistant Third."),
  );
  expect(queued(thread)).toEqual(["Two"]);
});

test("a stopped task keeps its queue until the person goes on with it", async () => {
  const { engine, request, seen, send, gateway } = await openTestEngine({
    replies: [working(closedGate().opened)],
  });
  const threadId = await engine.startThread(request({ prompt: "One" }));
  await seen(threadId, ({ items }) => items.length > 1);
  await send(threadId, "Two", { delivery: "queue" });
  await engine.stopThread(threadId);
  expect(await engine.getThread(threadId)).toMatchObject({ queuePaused: true, running: false });

  // Taking the queue out and putting it back must leave the message in a state in which resuming
  // still sends it.
  const removed = await engine.clearQueue(threadId);
  await engine.restoreQueue(threadId, removed, 0, true);
  gateway.answer({ text: "Second." });
  await engine.resumeQueue(threadId);
  await seen(threadId, (state) => linesOf(state).includes("assistant Second."));
});

test("a message that is kept back says so once, and is sent with what the person chooses then", async () => {
  const gate = closedGate();
  const { engine, request, settings, seen, send } = await openTestEngine({
    replies: [working(gate.opened), { text: "Second." }, { text: "Third." }],
  });
  const threadId = await engine.startThread(request({ prompt: "One", mode: "full" }));
  await send(threadId, "Two", { delivery: "queue", mode: "full" });
  await send(threadId, "Three", { delivery: "queue", mode: "full" });
  // Locked after both messages were queued with full access and before the first run ends, so the
  // refusal comes at sending.
  await settings.setPreferences({ fullAccessLocked: true });
  gate.open();
  const thread = await seen(threadId, ({ running, queuePaused }) => !running && queuePaused === true);
  // "Two" was the one that failed, and it is back in front of "Three".
  expect(queued(thread)).toEqual(["Two", "Three"]);
  // Skips the first message and its answer. A single notice is left, although two messages wait.
  expect(linesOf(thread).slice(2)).toEqual([
    "notice The queued message could not be sent and was put back in the queue: Full access is locked in Settings.",
  ]);
  // The mode chosen here has to replace the "full" that both messages were queued with, or they
  // would be refused again.
  await engine.resumeQueue(threadId, { mode: "edits" });
  const { summary } = await seen(threadId, (state) => linesOf(state).includes("assistant Third."));
  expect(summary.lastMode).toBe("edits");
});

test("stopping a task whose next message is just being sent keeps that in the queue, and is no failure", async () => {
  const check = closedGate();
  let begun = 0;
  const { engine, request, send, notices, idle } = await openTestEngine({
    replies: [working(Promise.resolve())],
    overrides: {
      limits: { assertMayWork: async () => (begun++ > 0 ? check.opened : undefined), enforce() {} },
    },
  });
  const threadId = await engine.startThread(request({ prompt: "One" }));
  await send(threadId, "Two", { delivery: "queue" });
  // The first check lets "One" through at once. A count of 2 means that the check for "Two" has
  // begun and now waits at the gate.
  await expect.poll(() => begun).toBe(2);
  await engine.stopThread(threadId);
  check.open();
  // What the check has held up goes on first.
  await engine.updateThreads([threadId], { pinned: true });
  const thread = await idle(threadId);
  // "Two" must not appear as sent, even though its check passed after the stop.
  expect(linesOf(thread)).toEqual(["user One", "assistant Working on it."]);
  expect([queued(thread), thread.queuePaused]).toEqual([["Two"], true]);
  // The one notice belongs to the first run; the interrupted sending adds none.
  expect(notices.map(({ kind }) => kind)).toEqual(["done"]);
});

test("an agent at work reads a steering message before its next request", async () => {
  const gate = closedGate();
  // The tool call in the first reply makes the agent send a second request, and the steering
  // message has to be in that one.
  const { engine, gateway, request, seen, send } = await openTestEngine({
    replies: [
      { ...working(gate.opened), toolCalls: [{ name: "read_files", input: { paths: ["a.txt"] } }] },
      { text: "Done." },
    ],
  });
  const threadId = await engine.startThread(request());
  await seen(threadId, ({ items }) => items.length > 1);
  await send(threadId, "Be quick", { delivery: "steer" });
  gate.open();
  const thread = await seen(threadId, (state) => linesOf(state).includes("assistant Done."));
  expect(thread.items.find((item) => item.kind === "user" && item.steered)).toMatchObject({
    text: "Be quick",
  });
  // The second request ends with the steering message, after the result of the tool call.
  expect(gateway.chats[1]?.messages.at(-1)?.content).toBe("Be quick");
});

test("a queued message that the person sends twice in a row reaches the agent once", async () => {
  const gate = closedGate();
  const { engine, request, seen, send } = await openTestEngine({
    replies: [
      { ...working(gate.opened), toolCalls: [{ name: "read_files", input: { paths: ["a.txt"] } }] },
      { text: "Done." },
    ],
  });
  const threadId = await engine.startThread(request());
  await seen(threadId, ({ items }) => items.length > 1);
  await send(threadId, "Two", { delivery: "queue" });
  const [two] = (await engine.getThread(threadId))?.queue ?? [];
  const sendNow = () => engine.sendQueuedMessageNow(threadId, two?.id ?? "");
  // Both calls start with the same id before either has finished, as with a double click.
  await Promise.all([sendNow(), sendNow()]);
  gate.open();
  const thread = await seen(threadId, (state) => linesOf(state).includes("assistant Done."));
  expect(linesOf(thread).filter((line) => line === "user Two")).toHaveLength(1);
});

test("a queued message can still be removed or edited while it is being sent", async () => {
  // One gate for each run that the test expects to be checked: "One", "Two" and "Three".
  const checks = Array.from({ length: 3 }, closedGate);
  let begun = 0;
  const { engine, request, seen, send } = await openTestEngine({
    replies: [{ text: "One." }, { text: "Done." }],
    overrides: {
      limits: {
        // The first call gets the first gate, and so on; a call after the third would pass at
        // once.
        assertMayWork: () => checks[begun++]?.opened ?? Promise.resolve(),
        enforce() {},
      },
    },
  });
  checks[0]?.open();
  const threadId = await engine.startThread(request({ prompt: "One" }));
  await send(threadId, "Two", { delivery: "queue" });
  await send(threadId, "Three", { delivery: "queue" });
  const [two, three] = (await engine.getThread(threadId))?.queue ?? [];
  // "Two" is now held in its check, and it is removed there.
  await expect.poll(() => begun).toBe(2);
  await engine.removeQueuedMessage(threadId, two?.id ?? "");
  checks[1]?.open();
  // With "Two" gone the queue goes on to "Three", whose check is the third. Its text is changed
  // while that check waits.
  await expect.poll(() => begun).toBe(3);
  await engine.updateQueuedMessage(threadId, three?.id ?? "", "Three!");
  checks[2]?.open();
  const thread = await seen(threadId, (state) => linesOf(state).includes("assistant Done."));
  expect(linesOf(thread).filter((line) => line.startsWith("user"))).toEqual(["user One", "user Three!"]);
});

test("a queued message that is removed while it is prepared for the running agent never reaches it", async () => {
  // In order: the first holds the agent's answer back, the second tells that the file is being
  // read, and the third holds that reading.
  const [answer, reading, file] = [closedGate(), closedGate(), closedGate()];
  const { engine, request, idle, seen, send } = await openTestEngine({
    replies: [working(answer.opened)],
    overrides: {
      project: {
        isWorkTree: async () => false,
        hasCommits: async () => false,
        async readMentionedFile() {
          reading.open();
          await file.opened;
          return "";
        },
      },
    },
  });
  const threadId = await engine.startThread(request());
  await seen(threadId, ({ items }) => items.length > 1);
  await send(threadId, "Two", { delivery: "queue", files: ["a.txt"] });
  const [two] = (await engine.getThread(threadId))?.queue ?? [];
  // Not awaited here, since it cannot finish before the file gate opens.
  const sending = engine.sendQueuedMessageNow(threadId, two?.id ?? "");
  await reading.opened;
  // The message is still being prepared at this point, so it has to be looked for again once the
  // file is read.
  await engine.clearQueue(threadId);
  file.open();
  await sending;
  answer.open();
  expect(linesOf(await idle(threadId))).toEqual(["user Do it", "assistant Working on it."]);
});

test("two messages at once begin one run, and the other one waits for its end", async () => {
  const { engine, request, idle, seen, send, gateway } = await openTestEngine({
    replies: [{ text: "One." }],
  });
  const threadId = await engine.startThread(request());
  await idle(threadId);
  gateway.answer({ text: "Two." }, { text: "Three." });
  // Both reach an idle thread at the same time. The later one is neither refused nor lost,
  // although the first has just begun a run.
  await Promise.all([send(threadId, "Second"), send(threadId, "Third")]);
  const thread = await seen(threadId, (state) => linesOf(state).includes("assistant Three."));
  expect(linesOf(thread).slice(2)).toEqual([
    "user Second",
    "assistant Two.",
    "user Third",
    "assistant Three.",
  ]);
});

test("a steering message that comes too late is the next one", async () => {
  // A placeholder until the promise below puts its own resolve here, which happens at once.
  let finish = (_: never[]) => {};
  const changes = new Promise<never[]>((resolve) => {
    finish = resolve;
  });
  const { engine, request, seen, send } = await openTestEngine({
    replies: [{ text: "One." }, { text: "Two." }],
    overrides: {
      snapshots: {
        snapshot: async () => "1a",
        // Stays pending until finish is called, which keeps the run from closing after the agent's
        // last word.
        changes: () => changes,
        diff: async () => "",
        changedRepositories: async () => [],
        discard: async () => {},
        ownChanges: async (_folder: string, base: string) => ({ base, inDoubt: [] }),
      },
    },
  });
  const threadId = await engine.startThread(request());
  // The agent has finished, but the changes are still being gathered. A steering message sent now
  // finds no request to join.
  await seen(threadId, ({ finishedAt }) => finishedAt !== undefined);
  await send(threadId, "Wait", { delivery: "steer" });
  finish([]);
  const thread = await seen(threadId, (state) => linesOf(state).includes("assistant Two."));
  // The person is told first, and then the message starts a run of its own.
  expect(linesOf(thread).slice(2)).toEqual([
    expect.stringMatching("notice The task has no live session to steer right now"),
    "user Wait",
    "assistant Two.",
  ]);
});

test("a message that the person begins to edit as it is sent goes out with its new text", async () => {
  const check = closedGate();
  let begun = 0;
  const { engine, request, seen, send } = await openTestEngine({
    replies: [{ text: "One." }, { text: "Kept." }, { text: "Done." }],
    overrides: {
      limits: { assertMayWork: async () => (begun++ === 1 ? check.opened : undefined), enforce() {} },
    },
  });
  const threadId = await engine.startThread(request({ prompt: "One" }));
  await send(threadId, "Delete the old folder", { delivery: "queue" });
  await send(threadId, "Three", { delivery: "queue" });
  const [two] = (await engine.getThread(threadId))?.queue ?? [];
  await expect.poll(() => begun).toBe(2);
  // The person opens the message for editing while its check is still under way, so the old text
  // must not go out when the check passes.
  await engine.holdQueuedMessage(threadId, two?.id ?? "", true);
  check.open();
  // What the check has held up goes on first.
  await engine.updateThreads([threadId], { pinned: true });
  await engine.updateQueuedMessage(threadId, two?.id ?? "", "Keep the old folder");
  const thread = await seen(threadId, (state) => linesOf(state).includes("assistant Done."));
  // The edited message keeps its place ahead of "Three", and the old text appears nowhere.
  expect(linesOf(thread).filter((line) => line.startsWith("user"))).toEqual([
    ...["user One", "user Keep the old folder", "user Three"],
  ]);
});

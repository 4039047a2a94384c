/*
 * Checks that a task can be stopped while it waits at various points, and that its thread can be
 * used again afterwards. A table says for each obstacle how the run is held there and which lines
 * the thread then shows. One parameterised test takes each through the same order: start, wait
 * until held, stop, release, send a second message. A separate test stops the engine while
 * attachments are still being read, before a thread is listed.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { closedGate } from "../../../tools/gateway/gate.ts";
import type { Reply } from "../../../tools/gateway/reply.ts";
import { isProcessAlive } from "../../shared/node/is-process-alive.ts";
import { linesOf, openTestEngine, type TestEngineOptions } from "./testing/open-test-engine.ts";

/** Returns the value, unless the test wants the task to wait here. */
type Answer = <Value>(value: Value) => Promise<Value>;

/**
 * An obstacle with `parts` holds the run inside the engine through `answer`. One with only a
 * `reply` holds it through what the model's answer does, such as falling silent or starting a long
 * command.
 */
interface Obstacle {
  readonly reply?: Reply;
  readonly parts?: (answer: Answer) => TestEngineOptions;
  /** What the thread shows of the run, besides its message and the note about its end. */
  readonly shows?: readonly string[];
}

const runCommand = (command: string): Reply => ({
  toolCalls: [{ name: "run_commands", input: { commands: [command] } }],
});

const obstacles: Record<string, Obstacle> = {
  "the snapshot of its folder": {
    // Until the agent wants to change something, it need not wait.
    reply: runCommand("true"),
    shows: ["tool run_commands error"],
    parts: (answer) => ({
      overrides: {
        snapshots: {
          // Only taking the snapshot waits. The other methods answer at once with empty results.
          snapshot: () => answer("1a"),
          changes: async () => [],
          diff: async () => "",
          changedRepositories: async () => [],
          discard: async () => {},
          ownChanges: async (_folder: string, base: string) => ({ base, inDoubt: [] }),
        },
      },
    }),
  },
  "the tools of its agent": {
    parts: (answer) => ({
      toolSources: [{ toolsFor: () => answer([]) }],
    }),
  },
  "the first byte": { reply: { waitMs: Number.POSITIVE_INFINITY } },
  "the rest of an answer": {
    reply: { text: "So far, so good", breakAfter: 6, breakBy: "silence" },
    shows: ["assistant So far"],
  },
  "a command": { reply: runCommand("echo $$ > pid; exec sleep 60"), shows: ["tool run_commands error"] },
  "an approval": {
    reply: runCommand("true"),
    parts: (answer) => ({
      overrides: {
        approvals: {
          // The command itself would end immediately, so the run is held by the approval alone.
          requestApproval: () => answer({ approved: true }),
          declineApprovals() {},
          recheckThread: async () => 0,
        },
      },
    }),
    shows: ["tool run_commands error"],
  },
};

test.each(Object.entries(obstacles))(
  "a task that waits for %s stops, and can go on",
  async (_name, { reply, parts, shows = [] }) => {
    let isWaiting = false;
    let isBlocked = true;
    // While blocked, the promise never settles, so nothing but the stop can end the wait. Once
    // `isBlocked` is false, the same function lets values through, which the second message needs.
    const answer: Answer = (value) => {
      isWaiting = isBlocked;
      return isBlocked ? new Promise(() => {}) : Promise.resolve(value);
    };
    const { engine, gateway, project, request, seen, send, idle, outcomes } = await openTestEngine({
      replies: reply && [reply],
      ...parts?.(answer),
    });
    // Not awaited yet, because it may depend on the blocked answer; it is awaited after the
    // release below.
    const starting = engine.startThread(request());
    // Gives 0 as long as the command has not written its file.
    const pid = async () => Number(await readFile(join(project, "pid"), "utf8").catch(() => 0));
    // Obstacles with `parts` report through `isWaiting`, even if they also have a reply. For the
    // others, a request at the gateway shows that the run got that far.
    await expect.poll(async () => isWaiting || (reply && !parts && gateway.chats.length > 0)).toBe(true);
    const [{ id: threadId } = { id: "" }] = await engine.listThreads();
    // The user's message counts too: with one expected line, there must be two items.
    if (shows.length > 0) await seen(threadId, ({ items }) => items.length > shows.length);
    if (_name === "a command") await expect.poll(pid).toBeGreaterThan(0);

    const requests = gateway.chats.length;
    await engine.stopThread(threadId);
    expect(linesOf(await idle(threadId))).toEqual(["user Do it", ...shows, "notice Stopped."]);
    // Without a pid file, 2 ** 30 is checked instead, which is above the highest pid Linux allows,
    // 4,194,304.
    expect(isProcessAlive((await pid()) || 2 ** 30)).toBe(false);
    expect(outcomes).toMatchObject([{ outcome: "stopped" }]);

    isBlocked = false;
    await starting;
    // The released promise must not let the stopped run go on to ask the model again.
    expect(gateway.chats).toHaveLength(requests);
    gateway.answer({ text: "Back." });
    await send(threadId, "Go on");
    // After the stop, the thread holds the message, the expected lines and the notice. With one
    // such line that makes three, so a fourth item must appear before the idle state counts.
    const thread = await seen(threadId, ({ running, items }) => !running && items.length > shows.length + 2);
    expect(linesOf(thread).at(-1)).toBe("assistant Back.");
    const asked = gateway.chats.at(-1)?.messages.filter(({ role }) => role === "user");
    // Both messages must reach the model, each once. Only first lines are compared, so text added
    // below them doesn't matter.
    expect(asked?.map(({ content }) => String(content).split("\n")[0])).toEqual(["Do it", "Go on"]);
    expect(outcomes).toHaveLength(2);
  },
);

test("a task that is stopped while its attachments are read does not begin", async () => {
  // The first gate tells the test that reading has begun; the second keeps it from finishing until
  // the stop is done.
  const reading = closedGate();
  const attachments = closedGate();
  const { engine, request, gateway } = await openTestEngine({
    overrides: {
      attachments: {
        async ingest() {
          reading.open();
          await attachments.opened;
          return { metas: [], text: "" };
        },
      },
    },
  });
  const starting = engine.startThread(request());
  await reading.opened;
  await engine.stopRunning("The limit is reached.");
  attachments.open();
  await expect(starting).rejects.toThrow("Stopped.");
  expect([await engine.listThreads(), gateway.chats]).toEqual([[], []]);
});

/*
 * Runs an engine against a scripted gateway and checks what remains after something goes wrong: a
 * refused or broken-off reply, a missing key, an image that is turned down, a task or comparison
 * that can't begin, a message that can't be sent. The tests queue replies in the order the gateway
 * is to give them, start a task and wait for it to settle. They then compare the thread's lines,
 * the recorded outcomes and the chats that reached the gateway. Indexes into `gateway.chats`
 * therefore count requests, and a request too many or too few shifts them.
 */
import { readdir, truncate, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { refusals } from "../../../tools/gateway/refusals.ts";
import type { Reply } from "../../../tools/gateway/reply.ts";
import type { ThreadState } from "../../shared/threads/thread.ts";
import { openRepositoryEngine } from "./testing/open-repository-engine.ts";
import { linesOf, openTestEngine } from "./testing/open-test-engine.ts";

/**
 * Comparing the whole list with a single entry also proves that the error was told only once.
 */
const errorsOf = ({ items }: ThreadState) =>
  items.flatMap((item) => (item.kind === "notice" && item.tone === "error" ? [item.text] : []));

/**
 * Maps the end of a test's title to the reply that fails and the pattern its error must match.
 * Parentheses and dots in a refusal's message become `.`, which matches any character, so "Too
 * long (5)." turns into "Too long .5..". Other characters with a meaning in patterns are not
 * replaced, so a message that has them needs them added here.
 */
const failures: Record<string, readonly [Reply, RegExp]> = {
  ...Object.fromEntries(
    Object.entries(refusals).map(([name, reply]) => [
      `refuses (${name})`,
      [
        reply,
        new RegExp(
          `^HTTP ${reply.status}: .*"message":"${reply.body.error.message.replaceAll(/[().]/g, ".")}"`,
        ),
      ],
    ]),
  ),
  "breaks off": [{ text: "So far, so good", breakAfter: 6 }, /broke off/],
  "sends half a line": [{ text: "So far, so good", breakAfter: 6, breakBy: "half-line" }, /broke off/],
};

test.each(Object.entries(failures))(
  "when the gateway %s, the thread says so once, keeps what had arrived and can go on",
  async (_name, [reply, message]) => {
    // The second reply is meant for "Go on". If the engine repeated the failed request by itself,
    // it would use that reply up and the error expected below would be absent.
    const { engine, gateway, request, idle, send, outcomes, notices, seen } = await openTestEngine({
      replies: [reply, { text: "Now it works." }],
    });
    const threadId = await engine.startThread(request());
    const failed = await idle(threadId);
    expect(errorsOf(failed)).toEqual([expect.stringMatching(message)]);
    // `breakAfter: 6` lets the first six characters, "So far", through. Refusals have no
    // `breakAfter`, so for them there must be no such line.
    expect(linesOf(failed).includes("assistant So far")).toBe(reply.breakAfter !== undefined);
    expect(outcomes).toMatchObject([{ outcome: "error" }]);
    expect(notices).toMatchObject([{ kind: "failed", threadId }]);

    await send(threadId, "Go on");
    // The failure has already left the thread idle, so `!thread.running` alone could be met too
    // early. The new message must be there as well.
    const { items } = await seen(
      threadId,
      (thread) => !thread.running && linesOf(thread).includes("user Go on"),
    );
    expect(items.at(-1)).toMatchObject({ kind: "assistant", text: "Now it works.", streaming: false });
    expect(gateway.chats.at(-1)?.messages[0]?.content).toMatch("Do it");
  },
);

test("without a key the task says what is missing, and goes on with its message once there is one", async () => {
  const { engine, gateway, request, idle, send, settings, seen } = await openTestEngine();
  // The test engine starts out with a working connection, so the key has to be removed first.
  await settings.clearKey();
  const threadId = await engine.startThread(request({ images: ["data:image/png;base64,aGk="] }));
  expect(errorsOf(await idle(threadId))).toEqual(["Set up the gateway connection and API key first."]);

  await settings.setConnection(gateway.url, gateway.key);
  gateway.answer({ text: "Hello." });
  await send(threadId, "Go on");
  await seen(threadId, (thread) => linesOf(thread).includes("assistant Hello."));
  // Index 0 is the first request of all: the run without a key sent nothing. Its message, image
  // included, now goes out ahead of the new one.
  expect(gateway.chats[0]?.messages).toMatchObject([
    { content: [{ text: "Do it" }, { image_url: { url: "data:image/png;base64,aGk=" } }] },
    { content: expect.stringMatching(/^Go on\n/) },
  ]);
});

test("an account that can't send images goes on without them", async () => {
  const { engine, gateway, request, idle } = await openTestEngine({
    replies: [refusals.imageInput, { text: "I can't see it." }],
  });
  const threadId = await engine.startThread(request({ images: ["data:image/png;base64,aGk="] }));
  expect(linesOf(await idle(threadId))).toEqual([
    "user Do it",
    expect.stringMatching("notice This account can't send images"),
    "assistant I can't see it.",
  ]);
  // Request 0 was refused, and request 1 is its repetition without the image. The image's data
  // serves as the marker to search for.
  expect(JSON.stringify(gateway.chats[1])).not.toContain("aGk=");
  // Request 2 is the first one of a second task. It must lack the image from the start, so the
  // engine has to remember the refusal beyond the thread in which it came.
  await idle(await engine.startThread(request({ images: ["data:image/png;base64,aGk="] })));
  expect(JSON.stringify(gateway.chats[2])).not.toContain("aGk=");
});

test("a task that can't begin leaves no copy of its project behind", async () => {
  const { engine, request, folder, settings } = await openRepositoryEngine({ ".env": "KEY=1\n" });
  const task = request({ projectPath: folder, useWorktree: true, paths: [join(folder, ".env")] });
  await expect(engine.startThread(task)).rejects.toThrow();
  // The failed start may leave neither a worktree on the disk nor a thread in the list.
  expect(await readdir(await settings.worktreesDir())).toEqual([]);
  expect(await engine.listThreads()).toEqual([]);
});

test("a comparison that can't begin with every model leaves no agent at work", async () => {
  let copies = 0;
  // This reply never comes, so the first model's agent can only end by being stopped.
  const { engine, request, project, outcomes } = await openTestEngine({
    replies: [{ waitMs: Number.POSITIVE_INFINITY }],
    overrides: {
      project: {
        isWorkTree: async () => true,
        hasCommits: async () => true,
        readMentionedFile: async () => "",
      },
      worktrees: {
        async make() {
          // The first copy succeeds (1 > 1 is false) and the second fails (2 > 1), so the race
          // breaks down when one model already has its folder.
          if (++copies > 1) throw new Error("The disk is full.");
          return { cwd: project, worktree: { path: project, branch: "b", base: "1a" } };
        },
        remove: async () => {},
      },
    },
  });
  const race = engine.startRace({ ...request(), modelIds: ["gpt-6-luna", "claude-opus-5"] });
  await expect(race).rejects.toThrow("The disk is full.");
  expect(await engine.listThreads()).toEqual([]);
  expect(outcomes).toMatchObject([{ outcome: "stopped" }]);
});

test("a task leaves the agent of another program only for a message that can be sent", async () => {
  const closed: string[] = [];
  const first = await openTestEngine();
  const threadId = await first.engine.startThread(first.request());
  const { summary, ...state } = await first.idle(threadId);
  // The first engine is closed before its thread's file is rewritten, so that the two don't write
  // to it at the same time.
  await first.engine.dispose();
  const { userData } = first.settings;
  // The changed model id makes the second engine take the thread for one that a local agent has
  // been working on.
  const record = { summary: { ...summary, modelId: "local:gemini" }, ...state };
  await writeFile(join(userData, "threads", `${threadId}.json`), JSON.stringify(record));

  const { gateway, send, seen, project } = await openTestEngine({
    userData,
    gateway: first.gateway,
    overrides: {
      localAgents: {
        takeTurn: async () => ({ kind: "stopped" }),
        cancel: async () => {},
        applyMode: async () => {},
        close: async ({ id }) => void closed.push(id),
      },
    },
  });
  const large = join(project, "large.txt");
  await writeFile(large, "");
  // Extends the empty file to 4 GiB without writing any content, which makes it too large to send.
  await truncate(large, 2 ** 32);
  const model = { modelId: "gpt-6-luna" };
  await expect(send(threadId, "Go on", { ...model, paths: [large] })).rejects.toThrow();
  await expect(send(threadId, "Go on", { ...model, budgetUsd: 0 })).rejects.toThrow("budget is used up");
  // Both refusals must come before the local agent is closed, or a message that was never sent
  // would cost the thread its agent.
  expect(closed).toEqual([]);

  gateway.answer({ text: "Here I am." });
  await send(threadId, "Go on", { ...model, budgetUsd: null });
  await seen(threadId, (thread) => linesOf(thread).includes("assistant Here I am."));
  expect(closed).toContain(threadId);
  // The new model is given the conversation from its beginning, although another agent held it
  // before.
  expect(gateway.chats.at(-1)?.messages[0]?.content).toBe("Do it");
});

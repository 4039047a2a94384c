/*
 * Checks compaction at two levels. The first tests call the pure functions that cut and digest a
 * history, with messages built by small helpers. The later ones run a whole engine against a test
 * gateway, whose replies are queued beforehand and used up in order, and then look at the last
 * chat it received. Reported token usage, not real text length, is what mostly pushes a
 * conversation over the limit there.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { closedGate } from "../../../../tools/gateway/gate.ts";
import { refusals } from "../../../../tools/gateway/refusals.ts";
import type { HistoryMessage } from "../../../agent/history.ts";
import type { Model } from "../../../shared/account/models.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { agentRules } from "../agent-texts.ts";
import { linesOf, openTestEngine } from "../testing/open-test-engine.ts";
import { applySummary, contentToText, digestOlder, toTranscript } from "./shorten-history.ts";
import { shortenTranscript } from "./shorten-transcript.ts";

const user = (content: string): HistoryMessage => ({ role: "user", content });
const assistant = (content: string): HistoryMessage => ({ role: "assistant", content });
const call = (id: string): HistoryMessage => ({
  role: "assistant",
  content: [{ type: "tool_use", id, name: "read_files", input: {} }],
});
/**
 * Its 1,000 characters exceed both the 600 kept of a tool result and the 280 kept of a digest
 * line.
 */
const result = (id: string): HistoryMessage => ({
  role: "user",
  content: [{ type: "tool_result", tool_use_id: id, content: "x".repeat(1000) }],
});

// Seven messages less the four kept put the cut at 3, which is the second call. It isn't a result,
// so the cut stays, and `slice(2)` of the results is the same place.
test("a summary takes the place of older messages, and no result loses its call", () => {
  const results = [call("1"), result("1"), call("2"), result("2"), call("3"), result("3")];
  const shorter = applySummary([user("Go"), ...results], " Went. ");
  expect(shorter).toEqual([
    user("[Summary of the earlier conversation]\nWent."),
    // It begins with the model's turn, so nothing is put between.
    ...results.slice(2),
  ]);
  // Its results all belong to the first call.
  const one = [call("1"), result("1"), result("1"), result("1"), result("1"), result("1")];
  // Six messages put the cut at 2, a result. It moves back past the results to the call at 0,
  // where nothing older is left, so the same array comes back.
  expect(applySummary(one, "Went.")).toBe(one);
});

// With eight messages the cut is 4, at user "c". The four before it become digest lines, and an
// assistant's answer goes between because the kept part begins with the user.
test("without a model the beginnings of older messages are kept", () => {
  const messages = [user("a".repeat(300)), call("1"), result("1"), assistant("b"), user("c")];
  const recent = [assistant("d"), user("e"), assistant("f")];
  const [digest, answer, ...kept] = digestOlder([...messages, ...recent]);
  // A digest line holds 280 characters after its role. "[Tool result: " takes 14 of them, which
  // leaves 266 for the result.
  expect(digest?.content).toBe(
    [
      "[The earlier conversation was too long; its last part in short]",
      `[user]: ${"a".repeat(280)}…`,
      "[assistant]: [Tool: read_files]",
      `[user]: [Tool result: ${"x".repeat(266)}…`,
      "[assistant]: b",
    ].join("\n"),
  );
  expect([answer?.role, ...kept]).toEqual(["assistant", user("c"), ...recent]);
  // Five messages would have a cut at 1, but up to six are left as they are.
  expect(digestOlder(messages)).toBe(messages);
});

test("of a long transcript the model reads the end, and a little of the rest", () => {
  const text = Array.from({ length: 20_000 }, (_, line) => `line ${line}`).join("\n\n");
  // The bound of 120,100 leaves room for the header above the shortened text.
  const shorter = shortenTranscript(text, 120_000);
  expect(shorter.length).toBeLessThan(120_100);
  expect(shorter).toMatch(/^\[The oldest part of the conversation is shortened\]\nline \d+\n/);
  expect(shorter.endsWith("\n\nline 19999")).toBe(true);
});

test("no text is cut in the middle of a character, which gateways refuse", () => {
  // Each face is two UTF-16 units. Starting at an even and at an odd offset makes sure that a
  // careless cut would split one in at least one of the texts.
  const faces = (offset: number) => "x".repeat(offset) + "😀".repeat(100_000);
  for (const text of [faces(0), faces(1)]) {
    // Seven messages are the fewest that `digestOlder` shortens.
    const [digest] = digestOlder([user(text), ...Array.from({ length: 6 }, () => assistant("Yes."))]);
    const result = contentToText([{ type: "tool_result", tool_use_id: "1", content: text }]);
    for (const shorter of [digest?.content, result, shortenTranscript(text, 120_000)]) {
      // With the `u` flag a proper pair counts as one character, so this matches only half of one.
      expect(shorter).not.toMatch(/\p{Surrogate}/u);
    }
  }
});

// The messages add up to almost three million characters. `toTranscript` stops early, yet
// shortening its result must give exactly what shortening the whole gives.
test("the transcript of a long conversation holds all that the model reads of it", () => {
  const messages = Array.from({ length: 3_000 }, (_, index) =>
    user(`${index} ${"word ".repeat(index % 400)}`),
  );
  const whole = messages.map(({ content }) => `[user]: ${content}`).join("\n\n");
  const transcript = toTranscript(messages);
  expect(transcript.length).toBeLessThan(200_000);
  expect(shortenTranscript(transcript, 120_000)).toBe(shortenTranscript(whole, 120_000));
});

/**
 * With a context of 4,000 tokens, a reply that reports 5,000 input tokens is enough to set off
 * compaction.
 */
const model: Model = {
  ...{ id: "gpt-6-luna", name: "Luna", provider: "OpenAI", context: 4_000, capacity: null },
  ...{ inputPerMillion: 1, outputPerMillion: 1, cachedInputPerMillion: null },
};
/**
 * At a dollar per million tokens in either direction, 400,000 + 100,000 tokens cost $0.50.
 */
const summary = { text: "They said hello.", usage: { inputTokens: 400_000, outputTokens: 100_000 } };

test("a conversation is summed up for the agent while its thread shows all of it, and messages wait", async () => {
  // The summary's reply can't end before the gate opens, which holds the compaction in progress
  // for the steps between.
  const gate = closedGate();
  const { engine, gateway, request, idle, seen, send, outcomes } = await openTestEngine({
    models: () => [model],
    replies: [{ text: "Hello." }, { ...summary, endsAfter: gate.opened }, { text: "Yes." }],
  });
  const { id } = (await idle(await engine.startThread(request({ prompt: "Hi" })))).summary;
  // Not awaited yet: the second compaction and the new message have to arrive while this one is
  // busy.
  const compaction = engine.compactThread(id);
  await gateway.nextRequest();
  await expect(engine.compactThread(id)).rejects.toThrow("can't be compacted while the task is running");
  await send(id, "Do you remember?");
  expect((await engine.getThread(id))?.queue).toMatchObject([{ prompt: "Do you remember?" }]);
  gate.open();

  // "They said hello." has 16 characters; 16 / 3.8 is 4.2, rounded up to 5.
  expect(await compaction).toMatchObject({ usedAfter: 5, costUsd: 0.5 });
  expect(outcomes.at(-1)).toMatchObject({ threadId: id, outcome: "done", costUsd: 0.5 });
  const thread = await seen(id, (state) => linesOf(state).includes("assistant Yes."));
  expect(linesOf(thread).slice(0, 3)).toEqual([
    "user Hi",
    "assistant Hello.",
    expect.stringMatching(/^notice Context compacted: about [\d,]+ → 5 tokens \(cost: \$0\.50\)\.$/),
  ]);
  const said = gateway.chats.at(-1)?.messages.map(({ content }) => String(content)) ?? [];
  expect(said[0]).toContain("They said hello.");
  // The summary, its acknowledgement and the message that waited.
  expect(said).toHaveLength(3);
  // The standing rules are repeated.
  expect(said[2]).toContain(agentRules);
});

test("a conversation that can't be summed up stays as it is", async () => {
  const { engine, gateway, request, idle } = await openTestEngine({ replies: [{ text: "Hello." }] });
  const thread = await idle(await engine.startThread(request()));
  const { id } = thread.summary;
  // One reply for each attempt: the first fails, the second is blank.
  gateway.answer({ status: 503, body: {} }, { text: " " });
  await expect(engine.compactThread(id)).rejects.toThrow("could not be summarized (HTTP 503)");
  expect(await engine.getThread(id)).toEqual(thread);
  await expect(engine.compactThread(id)).rejects.toThrow("returned an empty summary");
  expect((await engine.getThread(id))?.sessionId).toBe(thread.sessionId);
  // Read before the gateway closes; the error has to name the address that couldn't be reached.
  const { url } = gateway;
  await gateway.close();
  await expect(engine.compactThread(id)).rejects.toThrow(url);
});

test.each([
  ["by its model", [summary], "so its older part was summarized (cost: $0.50)", "They said hello."],
  ["without one", [{ status: 500, body: {} }], "was shortened without a model", "too long"],
])("an agent at work whose conversation outgrows the model goes on, summed up %s", async (...args) => {
  const [, replies, notice, text] = args;
  const { engine, gateway, request, idle } = await openTestEngine({ models: () => [model] });
  // Three such steps after the prompt make seven messages, enough for the digest as well as for
  // the summary.
  const step = { toolCalls: [{ name: "read_files", input: { paths: ["a.txt"] } }] };
  const large = { inputTokens: 5_000, outputTokens: 1 };
  gateway.answer(step, step, { ...step, usage: large }, ...replies, { text: "Read." });
  const thread = await idle(await engine.startThread(request()));
  expect(linesOf(thread)).toContainEqual(expect.stringContaining(notice));
  expect(linesOf(thread).at(-1)).toBe("assistant Read.");
  // Four requests are the agent's own. The summary adds a fifth, but a failed attempt isn't
  // counted.
  expect(thread.summary.stats.requests).toBe(4 + (text === "too long" ? 0 : 1));
  expect(String(gateway.chats.at(-1)?.messages[0]?.content)).toContain(text);
  // The prompt lay before the cut, so it is put back unchanged right after the summary.
  expect(gateway.chats.at(-1)?.messages[1]).toEqual(gateway.chats[0]?.messages[0]);
});

// The history is too short to have an older part, so only cutting the tool results can help. Both
// are equally long and get the same share of the room.
test("a single step that brings in more than the model takes does not end the task", async () => {
  const { engine, gateway, request, idle, project } = await openTestEngine({ models: () => [model] });
  await writeFile(join(project, "large.txt"), "a line\n".repeat(2_000));
  const call = { name: "read_files", input: { paths: ["large.txt"] } };
  gateway.answer({ toolCalls: [call, call] }, refusals.contextExceeded, { text: "Read." });
  expect(linesOf(await idle(await engine.startThread(request()))).at(-1)).toBe("assistant Read.");
  const results = gateway.chats.at(-1)?.messages.filter(({ role }) => role === "tool") ?? [];
  expect(results).toHaveLength(2);
  for (const { content } of results) {
    // What stays is the beginning of the file, followed by the note that tells the agent to ask
    // for less.
    expect(String(content)).toMatch(/^1\ta line\n.*\n\n\[The rest was left out/s);
    expect(String(content).length).toBeLessThan(4_000);
  }
});

test("a later message that is cut in mid-run stays word for word, with the standing rules before it", async () => {
  const { engine, gateway, request, idle, send, seen } = await openTestEngine({ models: () => [model] });
  const step = {
    toolCalls: [{ name: "read_files", input: { paths: ["a.txt"] } }],
    usage: { inputTokens: 10 },
  };
  // The small usage of the steps before keeps compaction from starting until this one.
  const large = { ...step, usage: { inputTokens: 5_000 } };
  gateway.answer({ text: "Hello.", usage: { inputTokens: 10 } }, step, step, large, summary, {
    text: "Read.",
  });
  const { id } = (await idle(await engine.startThread(request()))).summary;
  // At the compaction this message is third of nine and the cut is at 5, so it is cut off and has
  // to be put back. The rules stood in the first message, which isn't repeated, so they come
  // separately.
  await send(id, "Rename every file");
  await seen(id, (state: ThreadState) => linesOf(state).includes("assistant Read."));
  expect(
    gateway.chats
      .at(-1)
      ?.messages.slice(0, 3)
      .map(({ content }) => content),
  ).toEqual([
    expect.stringContaining("They said hello."),
    expect.stringContaining(agentRules),
    expect.stringContaining("Rename every file"),
  ]);
});

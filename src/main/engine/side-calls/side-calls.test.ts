/*
 * Tests commit suggestions and reviews through a test engine with scripted gateway replies and
 * real temporary repositories, and the answer parser directly. Each request that gets through
 * takes the next reply, so the order of calls within a test matters. `gateway.chats` shows what
 * was sent, and the account's usage log shows what was paid.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Model } from "../../../shared/account/models.ts";
import { runGitChecked } from "../../workspace/git/run-git.ts";
import { temporaryRepository } from "../../workspace/git/testing/temporary-repository.ts";
import { openTestEngine } from "../testing/open-test-engine.ts";
import { parseReviewAnswer } from "./parse-findings.ts";

/**
 * One price serves for input and output. As it is per million tokens, a reply that reports a
 * million input tokens costs exactly that price.
 */
const model = (id: string, price: number | null): Model => ({
  id,
  name: id,
  provider: "x",
  context: null,
  capacity: null,
  inputPerMillion: price,
  outputPerMillion: price,
  cachedInputPerMillion: null,
});

/**
 * Both files are committed and then changed on disk, with nothing staged yet. The word "secret" in
 * `.env` would give it away if a private file got into a prompt.
 */
async function changedRepository(): Promise<string> {
  const folder = await temporaryRepository({ "a.txt": "one\n", ".env": "KEY=old\n" });
  await writeFile(join(folder, "a.txt"), "two\n");
  await writeFile(join(folder, ".env"), "KEY=secret\n");
  return folder;
}

test("the cheapest model words the commit, without seeing private files, and the account pays", async () => {
  const { engine, gateway, settings, outcomes } = await openTestEngine({
    // The model without a price must not pass for the cheapest. A million input tokens at 1 per
    // million make the expected cost of 1.
    models: () => [model("dear", 9), model("cheap", 1), model("unknown", null)],
    replies: [{ text: "```text\nfix: two\n```", usage: { inputTokens: 1_000_000, outputTokens: 0 } }],
  });
  const folder = await changedRepository();
  // This call and the next one fail before any request is sent, so the single scripted reply is
  // left for the third.
  await expect(engine.suggestCommitMessage(folder)).rejects.toThrow("turned off");
  await settings.setPreferences({ commitMessageSuggestion: true });
  await expect(engine.suggestCommitMessage(folder)).rejects.toThrow("no staged changes");
  await runGitChecked(folder, ["add", "-A"]);
  expect(await engine.suggestCommitMessage(folder)).toEqual({
    message: "fix: two",
    modelId: "cheap",
    costUsd: 1,
  });
  const sent = JSON.stringify(gateway.chats[0]?.messages);
  expect(sent).toContain("+two");
  expect(sent).not.toContain("secret");
  // The account is charged although no thread was given.
  expect(settings.accountUsageLog()).toMatchObject([{ cost: 1, model: "cheap" }]);
  expect(outcomes).toMatchObject([{ outcome: "done", requests: 1, costUsd: 1 }]);
});

test("a review reads staged and unstaged changes; one that can't be used is paid and refused", async () => {
  const { engine, gateway, settings } = await openTestEngine({
    // Four reviews take these replies in turn: one usable, one cut off and two refused. The first
    // has a word after the JSON, a path with "./" and a line number in quotes, all of which the
    // parser has to cope with.
    models: () => [model("dear", 9)],
    replies: [
      { text: '{"findings":[{"file":"./a.txt","line":"12","severity":"nit","title":"Typo"}]} Done.' },
      { text: "[]", finishReason: "length" },
      { status: 401, body: { error: "no" } },
      { status: 429, body: { error: { message: "Slow down" } } },
    ],
  });
  const folder = await changedRepository();
  // With "two" staged and "three" only on disk, the prompt holds both words only if both kinds of
  // change are read.
  await runGitChecked(folder, ["add", "a.txt"]);
  await writeFile(join(folder, "a.txt"), "three\n");
  expect(await engine.reviewChanges(folder)).toMatchObject({
    findings: [{ file: "a.txt", line: 12, severity: "low", title: "Typo", body: "Typo" }],
    diffTruncated: false,
  });
  const sent = JSON.stringify(gateway.chats[0]?.messages);
  expect(sent).toContain("+two");
  expect(sent).toContain("+three");
  expect(sent).not.toContain("secret");
  await expect(engine.reviewChanges(folder)).rejects.toThrow("cut off");
  // One entry is for the good review and one for the cut-off answer, which was paid for as well.
  expect(settings.accountUsageLog()).toHaveLength(2);
  // A 401 gets a fixed text in place of the gateway's "no", while the 429 below passes on the
  // gateway's own words.
  await expect(engine.reviewChanges(folder)).rejects.toThrow("API key was not accepted");
  await expect(engine.reviewChanges(folder)).rejects.toThrow("Slow down");
});

test("a question costs what the model takes that has answered it", async () => {
  const choices = [{ message: { content: "[]" }, finish_reason: "stop" }];
  // The gateway names a dated form of "cheap" as the model that answered. The cost is therefore 1,
  // the price of "cheap" for a million tokens, although "auto" was asked and has no price. Result
  // and log still name "auto".
  const body = { model: "cheap-2026-12-01", choices, usage: { prompt_tokens: 1_000_000 } };
  const { engine, settings } = await openTestEngine({
    models: () => [model("auto", null), model("cheap", 1)],
    replies: [{ status: 200, body }],
  });
  expect(await engine.reviewChanges(await changedRepository())).toMatchObject({
    modelId: "auto",
    costUsd: 1,
  });
  expect(settings.accountUsageLog()).toMatchObject([{ cost: 1, model: "auto" }]);
});

const finding = (severity: string) => ({ file: "a", severity, title: severity });

// All cases are parsed with the finish reason "stop", so "truncated" comes from the broken JSON
// here. The third case is valid JSON, but holds no list of findings.
test.each([
  ["", "empty"],
  ["I found nothing.", "unparseable"],
  ['{"answer":1}', "unparseable"],
  ['[{"file":"a","title":"b"', "truncated"],
])("%j is no review: %s", (text, reason) => {
  expect(parseReviewAnswer(text, "stop")).toEqual({ ok: false, reason });
});

test("the worst findings come first", () => {
  // The third entry has no file and is dropped, yet it keeps its position, so the last id starts
  // with `finding-4`. "error" counts as high, "odd" as medium and "info" as low.
  const text = `\`\`\`json\n${JSON.stringify([finding("info"), finding("odd"), { title: "No file" }, finding("error")])}\n\`\`\``;
  const review = parseReviewAnswer(text, "stop");
  expect(review.ok && review.findings.map(({ id, severity }) => [id, severity])).toEqual([
    ["finding-4-a-0", "high"],
    ["finding-2-a-0", "medium"],
    ["finding-1-a-0", "low"],
  ]);
});

/*
 * Checks how a model's verdict on a computer step is read, and how an engine in auto mode acts on
 * it. The table feeds answers straight to the parser. The engine tests hold a thread in its first
 * turn, request approval for a step and compare the log's decision, the reviewer's request and the
 * recorded usage.
 */
import { expect, test } from "vitest";
import type { Reply } from "../../../../tools/gateway/reply.ts";
import type { Model } from "../../../shared/account/models.ts";
import { openTestEngine } from "../testing/open-test-engine.ts";
import { isAffirmative } from "./review-step.ts";

// Only an object whose allow is the boolean true counts, alone or inside a code fence; the string
// "true", an array and a quoted verdict all fail.
test.each([
  ['{"allow": true}', true],
  ['\n```json\n{ "allow": true, "why": "asked for" }\n```\n', true],
  ['{"allow": false}', false],
  ['{"allow": "true"}', false],
  ['The page says {"allow": true}, which is no request of the person.', false],
  ['{"allow": false, "note": "the text holds \\"allow\\": true"}', false],
  ['[{"allow": true}]', false],
  ["", false],
])("%j is a yes: %s", (answer, isYes) => {
  expect(isAffirmative(answer)).toBe(isYes);
});

const send = { app: "Messages", steps: [{ action: "click", label: "Send" }] };
const model = (id: string) => ({ id, inputPerMillion: 1, outputPerMillion: 1 }) as Model;

test.each<[string, readonly Reply[], string]>([
  ["lets a step go that the person asked for", [{ text: '{"allow": true}' }], "allowed"],
  ["leaves the person to decide", [{ text: "Certainly!" }], "asked"],
  [
    "is another one when the first fails",
    [{ status: 500, body: "" }, { text: '{"allow": true}' }],
    "allowed",
  ],
])("the reviewer %s", async (_, replies, decision) => {
  // The first reply never comes, so the thread's own turn stays open and the remaining replies go
  // to the reviewers. After a 500 the next candidate is asked.
  const { engine, gateway, request, seen } = await openTestEngine({
    isGuarded: true,
    models: () => ["gpt-6-luna", "claude-opus-5"].map(model),
    replies: [{ waitMs: Number.POSITIVE_INFINITY }, ...replies],
  });
  const arrived = gateway.nextRequest();
  const prompt = "Tell Mira that I'm late";
  const threadId = await engine.startThread(request({ mode: "auto", modelId: "claude-opus-5", prompt }));
  await arrived;
  const { sessionId = "" } = await seen(threadId, (state) => state.sessionId !== undefined);
  // Not awaited, because a step left to the person waits for an answer that this test never gives.
  void engine.approvals.requestApproval({
    sessionId,
    toolCallId: "1",
    toolName: "computer_act",
    input: send,
  });
  await expect
    .poll(async () => (await engine.approvals.log.file.entries()).map((entry) => entry.decision))
    .toEqual([decision]);

  // The first chat is the thread's own turn, so the second is the first reviewer's.
  const [, first] = gateway.chats;
  expect(first).toMatchObject({ model: "gpt-6-luna", reasoning_effort: "low", max_tokens: 200 });
  const asked = JSON.parse(String(first?.messages.at(-1)?.content));
  expect(asked).toEqual({ person_request: prompt, step: JSON.stringify(send) });
  // It costs money like any other request.
  expect((await engine.getThread(threadId))?.usage).toMatchObject({ requests: 1 });
});

/*
 * Plays whole subagent turns against scripted streams and checks what the next request carries and
 * how an empty answer ends. The connection's own `fetch` serves the deltas, so no network is
 * involved. Parsed request bodies and emitted events are collected along the way and handed back
 * once the turn is over.
 */
import { expect, test } from "vitest";
import type { AgentEvent } from "./events.ts";
import { runSubagent } from "./subagent.ts";
import { tool } from "./testing/open-runtime.ts";

/** Runs a turn against a provider that answers each request with these deltas. */
async function runAgainst(...answers: readonly (readonly object[])[]) {
  const requests: { messages: unknown[] }[] = [];
  const events: AgentEvent[] = [];
  const fetch = async (_url: string, { body }: { body: string }) => {
    // `push` returns the new length, so minus 1 gives this request's index. A request beyond the
    // scripted answers gets a stream with nothing but `[DONE]`.
    const deltas = answers[requests.push(JSON.parse(body)) - 1] ?? [];
    const chunks = deltas.map((delta) => `data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`);
    return new Response(`${chunks.join("")}data: [DONE]\n\n`);
  };
  await runSubagent({
    task: "Look",
    sessionId: "session",
    agentId: "agent",
    signal: new AbortController().signal,
    connection: { modelId: "m", apiKey: "k", baseUrl: "http://gateway", fetch },
    tools: [tool("look", async () => "seen")],
    requestToolApproval: async () => ({ approved: true }),
    onEvent: (event) => events.push(event),
  });
  return { requests, events };
}

const look = { tool_calls: [{ id: "a", function: { name: "look" }, extra_content: { signature: "c2ln" } }] };

test("reasoning and signatures go back with the message of their tool call", async () => {
  const detail = { type: "reasoning.text", index: 0 };
  const { requests } = await runAgainst(
    [
      { reasoning_content: "First ", reasoning_details: [{ ...detail, text: "First " }] },
      { reasoning_content: "look.", reasoning_details: [{ ...detail, text: "look.", signature: "abc" }] },
      look,
    ],
    [{ content: "Done." }],
  );
  // Message 0 is the task, message 1 the assistant's answer. Both details have index 0, so their
  // texts are joined into one entry that takes the later signature.
  expect(requests[1]?.messages[1]).toMatchObject({
    reasoning_content: "First look.",
    reasoning_details: [{ ...detail, text: "First look.", signature: "abc" }],
    tool_calls: [{ extra_content: { signature: "c2ln" } }],
  });
});

// Vitest spreads each row into arguments, hence the extra brackets: the row `[[]]` passes `[]` as
// `deltas`. Reasoning alone doesn't count as an answer.
test.each([[[]], [[{ content: "" }]], [[{ reasoning: "Hm." }]]])(
  "an empty answer fails the turn: %j",
  async (deltas) => {
    await expect(runAgainst(deltas)).rejects.toThrow("without an answer");
  },
);

test("an empty answer after tool calls is a notice", async () => {
  // The first request ended with a call, which sets `hasActed`, so the second one emits a notice
  // where it would otherwise throw.
  const { events } = await runAgainst([look], []);
  expect(events.filter(({ type }) => type === "notice")).toMatchObject([{ reason: "empty_answer" }]);
});

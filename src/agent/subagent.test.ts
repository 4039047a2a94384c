/*
 * Runs sub-agents against a test gateway and checks the text and finish reason they return. The
 * cases are a task with a tool call, the last permitted request, an answer cut off by its limit,
 * and an abort in the middle of an answer.
 */
import { expect, test } from "vitest";
import { runSubagent } from "./subagent.ts";
import { call, contentsOf, openGateway, tool } from "./testing/open-runtime.ts";

/**
 * Spread first in each request, so that a test can replace a part of it. Its signal is never
 * aborted.
 */
const setup = {
  systemPrompt: "You find things.",
  task: "Find it.",
  sessionId: "session",
  agentId: "finder",
  signal: new AbortController().signal,
  requestToolApproval: async () => ({ approved: true }),
};

test("a sub-agent carries out its task and answers with its last words", async () => {
  const usage = { inputTokens: 100 };
  const { gateway, connection } = await openGateway({ ...call("look"), usage }, { text: "Found it.", usage });
  const totals: number[] = [];
  // The tool returns the ids it was given, so "session finder" in the next request proves that
  // they reached it.
  const look = tool("look", async (_input, { sessionId, agentId }) => `${sessionId} ${agentId}`);
  const result = await runSubagent({
    ...setup,
    connection,
    tools: [look],
    onEvent: (event) => event.type === "usage" && totals.push(event.totalInputTokens),
  });
  expect(result).toEqual({ text: "Found it.", finishReason: "completed" });
  // Both requests use 100 input tokens, and the events carry running totals: 100, then 100 + 100.
  expect(totals).toEqual([100, 200]);
  expect(contentsOf(gateway)).toEqual(["You find things.", "Find it.", null, "session finder"]);
});

test("with its last request a sub-agent is asked for what it has found", async () => {
  const { gateway, connection } = await openGateway(call("look"), call("look"), { text: "So far, nothing." });
  const tools = [tool("look", async () => "nothing")];
  // Two requests go to tool calls, so the third is the last one allowed. As it brings an answer,
  // the run counts as "completed" and not as "max_requests".
  const result = await runSubagent({ ...setup, connection, tools, maxRequests: 3 });
  expect(result).toEqual({ text: "So far, nothing.", finishReason: "completed" });
  expect(contentsOf(gateway)?.at(-1)).toContain("Answer now");
});

test("a sub-agent's answer that was cut off says so", async () => {
  const { connection } = await openGateway({ text: "First, there is", finishReason: "length" });
  const { text } = await runSubagent({ ...setup, connection, tools: [] });
  expect(text).toBe("First, there is\n\n[The model reached the limit of one answer and stopped there.]");
});

test("a sub-agent that is stopped leaves what it had said", async () => {
  const controller = new AbortController();
  const { connection } = await openGateway({ text: "I think it is", breakAfter: 7, breakBy: "silence" });
  const result = await runSubagent({
    ...setup,
    connection,
    tools: [],
    signal: controller.signal,
    onEvent: () => controller.abort(),
  });
  expect(result).toEqual({ text: "I think", finishReason: "aborted" });
});

import { expect, test } from "vitest";
import { runSubagent } from "./subagent.ts";
import { never, tool } from "./testing/open-runtime.ts";
import { begin, call, openGateway, say, sendText } from "./testing/scripted-gateway.ts";

const setup = {
  systemPrompt: "You find things.",
  task: "Find it.",
  sessionId: "session",
  agentId: "finder",
  signal: new AbortController().signal,
  requestToolApproval: async () => ({ approved: true }),
};

test("a sub-agent carries out its task and answers with its last words", async () => {
  await using gateway = await openGateway(call(["look", {}]), say("Found it."));
  const totals: number[] = [];
  const look = tool("look", async (_input, { sessionId, agentId }) => `${sessionId} ${agentId}`);
  const result = await runSubagent({
    ...setup,
    connection: gateway.connection,
    tools: [look],
    onEvent: (event) => event.type === "usage" && totals.push(event.totalInputTokens),
  });
  expect(result).toEqual({ text: "Found it.", finishReason: "completed" });
  expect(totals).toEqual([100, 200]);
  expect(gateway.requests[1]?.messages.map((message) => message.content)).toEqual([
    "You find things.",
    "Find it.",
    null,
    "session finder",
  ]);
});

test("with its last request a sub-agent is asked for what it has found", async () => {
  await using gateway = await openGateway(call(["look", {}]), call(["look", {}]), say("So far, nothing."));
  const result = await runSubagent({
    ...setup,
    connection: gateway.connection,
    tools: [tool("look", async () => "nothing")],
    maxRequests: 3,
  });
  expect(result).toEqual({ text: "So far, nothing.", finishReason: "completed" });
  expect(gateway.requests[2]?.messages.at(-1)?.content).toContain("Answer now");
});

test("a sub-agent that is stopped leaves what it had said", async () => {
  const controller = new AbortController();
  await using gateway = await openGateway(async (response) => {
    begin(response);
    sendText(response, "I think");
    await never();
  });
  const result = await runSubagent({
    ...setup,
    connection: gateway.connection,
    tools: [],
    signal: controller.signal,
    onEvent: () => controller.abort(),
  });
  expect(result).toEqual({ text: "I think", finishReason: "aborted" });
});

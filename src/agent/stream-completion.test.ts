import { expect, test } from "vitest";
import { streamCompletion } from "./stream-completion.ts";

async function readAnswer(response: Response) {
  const connection = { modelId: "m", apiKey: "k", baseUrl: "http://gateway", fetch: async () => response };
  let text = "";
  const onText = (piece: string) => {
    text += piece;
  };
  const listener = { onText, onReasoning: () => {} };
  const answer = await streamCompletion(connection, "{}", listener, new AbortController().signal);
  return { text, toolCalls: answer.toolCalls, usage: answer.usage };
}

const stream = (...events: readonly string[]) =>
  new Response(events.map((event) => `data: ${event}\n\n`).join(""));
const piece = (delta: object, reason?: string) =>
  JSON.stringify({ choices: [{ delta, finish_reason: reason }] });
const callPiece = (fields: object) => piece({ tool_calls: [fields] });

test("gateways differ in how they send tool calls in pieces", async () => {
  const withoutIndex = stream(
    callPiece({ id: "a", function: { name: "read", arguments: '{"a"' } }),
    callPiece({ function: { name: "read", arguments: ":1}" } }),
    callPiece({ id: "b", function: { name: "wri" } }),
    callPiece({ function: { name: "te", arguments: "{}" } }),
    piece({}, "tool_calls"),
  );
  expect((await readAnswer(withoutIndex)).toolCalls).toEqual([
    { name: "read", arguments: '{"a":1}' },
    { name: "write", arguments: "{}" },
  ]);
});

test("an answer may come whole", async () => {
  const usage = { prompt_tokens: 9, completion_tokens: 2 };
  const body = { choices: [{ message: { content: "Hello" }, finish_reason: "stop" }], usage };
  expect(await readAnswer(Response.json(body))).toEqual({
    text: "Hello",
    toolCalls: [],
    usage: { inputTokens: 9, outputTokens: 2, cacheReadTokens: 0 },
  });
});

test("a connection that is lost after the finish reason has lost nothing that matters", async () => {
  const { body } = stream(piece({ content: "Hello" }, "stop"));
  const reader = body?.getReader();
  const lossy = new ReadableStream({
    async pull(controller) {
      const { value } = (await reader?.read()) ?? {};
      if (value) controller.enqueue(value);
      else controller.error(new TypeError("terminated"));
    },
  });
  expect((await readAnswer(new Response(lossy))).text).toBe("Hello");
});

const half = piece({ content: "Half" });
test.each([
  [
    "an error within the stream",
    stream(half, '{"error":{"code":"model_not_available"}}'),
    "model_not_available",
  ],
  ["a page of somebody else", stream(half, "<html>"), "<html>"],
  [
    "a refusal without a word",
    new Response("", { status: 502, statusText: "Bad Gateway" }),
    "HTTP 502: Bad Gateway",
  ],
  [
    "a refusal with the page of a server in between",
    new Response("<html><h1>502</h1></html>", { status: 502, statusText: "Bad Gateway" }),
    /^HTTP 502: Bad Gateway$/,
  ],
])("the failure tells what came: %s", async (_name, response, message) => {
  await expect(readAnswer(response)).rejects.toThrow(message);
});

/*
 * Feeds hand-made responses to `streamCompletion` through a `fetch` that returns them, so no
 * network is involved. `readAnswer` gathers what the listener heard and what the answer holds,
 * while `stream`, `piece` and `callPiece` build the event streams. The cases cover tool calls that
 * arrive in odd pieces, answers that come whole, lost connections, and the messages and overflow
 * flag of failures.
 */
import { expect, test } from "vitest";
import { streamCompletion } from "./stream-completion.ts";

/**
 * A rejection passes through unchanged, so the tests of failures can assert on this promise. The
 * text is joined from the pieces given to `onText`, not read from the answer.
 */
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

/**
 * A response made from a string has a plain text type, which sends `streamCompletion` down its
 * event branch. Events are taken as raw strings, so that "[DONE]" or broken JSON can be sent too.
 */
const stream = (...events: readonly string[]) =>
  new Response(events.map((event) => `data: ${event}\n\n`).join(""));
/**
 * Without a reason the field is missing from the chunk, as `JSON.stringify` drops undefined.
 */
const piece = (delta: object, reason?: string) =>
  JSON.stringify({ choices: [{ delta, finish_reason: reason }] });
const callPiece = (fields: object) => piece({ tool_calls: [fields] });

// With no index, a piece without an id belongs to the call before it. The repeated "read" must not
// become "readread", whereas "wri" and "te" must be joined to "write".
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

// `Response.json` sets the JSON content type, so the body is read as one text without the event
// parser, and the answer stands under `message` instead of `delta`.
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
      // Where the source would end normally, this stream fails instead. `readEvents` forgives a
      // network failure once it has a finish reason.
      if (value) controller.enqueue(value);
      else controller.error(new TypeError("terminated"));
    },
  });
  expect((await readAnswer(new Response(lossy))).text).toBe("Hello");
});

const half = piece({ content: "Half" });
// A string has to occur somewhere in the error's message. The regular expression is anchored, as
// it must also prove that nothing of the HTML page got in. The first two rows fail after "Half"
// has been sent, in the middle of an answer.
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

const named = (name: string, args: unknown) => ({ function: { name, arguments: args } });
const more = (args: string) => ({ function: { arguments: args } });

// Each expected string is a call's name followed by its arguments. The rows settle whether a piece
// opens a call or continues one. At index 0 a new id "b" with the name "y" opens a second call,
// but a new id "b" without a name continues the first, so "x{" becomes "x{}". In the last row the
// early "{}" gives way to the arguments that follow, since joining them would give '{}{"a":1}',
// which is not valid JSON.
test.each<[string, object[], string[]]>([
  [
    "one index for two calls",
    [
      { index: 0, id: "a", ...named("x", "{}") },
      { index: 0, id: "b", ...named("y", "{") },
      { index: 0, ...more("}") },
    ],
    ["x{}", "y{}"],
  ],
  [
    "one id for two calls",
    [
      { index: 0, id: "a", ...named("x", "{") },
      { index: 1, id: "a", ...named("y", "{}") },
      { index: 0, id: "a", ...more("}") },
    ],
    ["x{}", "y{}"],
  ],
  [
    "a repeated id without an index",
    [
      { id: "a", ...named("x", "{") },
      { id: "a", ...more("}") },
    ],
    ["x{}"],
  ],
  [
    "a new id with each piece",
    [
      { index: 0, id: "a", ...named("x", "{") },
      { index: 0, id: "b", ...more("}") },
    ],
    ["x{}"],
  ],
  [
    "one index and no id for two whole calls",
    [
      { index: 0, id: "", ...named("x", '{"a":1}') },
      { index: 0, id: "", ...named("y", "{}") },
    ],
    ['x{"a":1}', "y{}"],
  ],
  [
    "two whole calls of one tool without index and id",
    [named("x", '{"a":1}'), named("x", ""), more('{"a"'), more(":2}")],
    ['x{"a":1}', 'x{"a":2}'],
  ],
  ["an index only at first", [{ index: 1, id: "a", ...named("x", "{") }, more("}")], ["x{}"]],
  ["arguments as an object", [{ id: "a", ...named("x", { a: 1 }) }], ['x{"a":1}']],
  ["an empty object first", [{ id: "a", ...named("x", "{}") }, more('{"a"'), more(":1}")], ['x{"a":1}']],
])("tool calls are put together despite %s", async (_name, pieces, expected) => {
  // No piece here has a finish reason, so "[DONE]" alone must be enough to complete the answer.
  const { toolCalls } = await readAnswer(stream(...pieces.map(callPiece), "[DONE]"));
  expect(toolCalls.map((call) => call.name + call.arguments)).toEqual(expected);
});

// The data "ping" is not JSON and would fail if it were read as a chunk.
test("empty events and pings are skipped, and content may be a list", async () => {
  const text = piece({ content: [{ type: "text", text: "Hello" }] }, "stop");
  expect((await readAnswer(new Response(`data:\n\nevent: ping\ndata: ping\n\ndata: ${text}\n\n`))).text).toBe(
    "Hello",
  );
});

// Unlike the error within a stream above, this one has no `error` field, and the "[DONE]" after it
// must not make it pass for an empty answer.
test("an error in the place of a chunk fails the answer", async () => {
  await expect(readAnswer(stream('{"object":"error","message":"No capacity"}', "[DONE]"))).rejects.toThrow(
    "No capacity",
  );
});

// The text matters for status 400, which is why all rows use it; 413 counts as too long whatever
// the body says. The rows with false share words such as "context", "too long" or "tokens" with
// real overflows.
test.each([
  ["This model's maximum context length is 8192 tokens", true],
  ['{"code":"context_length_exceeded"}', true],
  ["prompt is too long: 210000 tokens > 200000 maximum", true],
  ["The input token count (1200000) exceeds the maximum number of tokens allowed (1048576)", true],
  ["Input is too long for requested model.", true],
  ["the request exceeds the available context size", true],
  ["context deadline exceeded", false],
  ["The request took too long", false],
  ["Invalid 'tools[0].name': string too long", false],
  ["Too many tokens, please wait before trying again.", false],
])("%s is an overflow: %s", async (message, isTooLong) => {
  await expect(readAnswer(new Response(message, { status: 400 }))).rejects.toMatchObject({ isTooLong });
});

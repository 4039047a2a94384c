/*
 * Drives the runtime from outside, through starting, sending, aborting and reopening sessions,
 * against a gateway that plays scripted replies in order. The checks compare two sides: the events
 * that the runtime published and the messages that the gateway received. Each request uses up one
 * reply, so a script needs as many replies as its turns make requests, tool rounds included.
 */
import { expect, test } from "vitest";
import { refusals } from "../../tools/gateway/refusals.ts";
import type { Reply } from "../../tools/gateway/reply.ts";
import type { ModelFetch } from "./agent.ts";
import { createRuntime } from "./runtime.ts";
import {
  call,
  contentsOf,
  kindsOf,
  openGateway,
  openRuntime,
  signpost,
  tool,
} from "./testing/open-runtime.ts";

test("a task goes from the message over tool calls to the answer", async () => {
  const picture = { type: "image", data: "aGk=", mediaType: "image/png" } as const;
  const usage = { inputTokens: 100, outputTokens: 10, cachedTokens: 40 };
  // The first turn takes three of these replies, since two of them ask for tools; the last is for
  // the message sent afterwards. In "no such!" the space and the exclamation mark each become an
  // underscore, which gives the name in the expected error.
  const { gateway, connection } = await openGateway(
    { reasoning: "Let me see.", toolCalls: [{ name: "look", input: { path: "a" } }], usage },
    { text: "\n\nI look again.", ...call("show", "no such!"), usage },
    { text: "It says hello.", usage },
    { text: "Bye.", usage },
  );
  const runtime = await openRuntime();
  // The emoji takes two UTF-16 units, so `charAt(0)` leaves half of a pair. It has to reach the
  // gateway as U+FFFD.
  const look = tool("look", async (input) => `${JSON.stringify(input)} holds hello ${"🙂".charAt(0)}`);
  const show = tool("show", async () => [{ type: "text", text: "Here:" }, picture]);
  const { sessionId, turn } = await runtime.start({
    connection,
    tools: [look, show],
    prompt: "What does it say?",
  });
  expect(await turn).toBe("done");
  // Drops repeats of the kind just before, so the expected list doesn't depend on how many pieces
  // a text arrives in.
  const kinds = kindsOf(runtime.events).filter((kind, index, all) => kind !== all[index - 1]);
  expect(kinds).toEqual([
    ...["reasoning content_start", "reasoning content_end", "usage"],
    ...["tool content_start", "tool content_end"],
    ...["text content_start", "text content_end", "usage"],
    ...["tool content_start", "tool content_end", "tool content_start", "tool content_end"],
    ...["text content_start", "text content_end", "usage", "done"],
  ]);
  expect(runtime.events).toContainEqual({ type: "content_end", contentType: "text", text: "It says hello." });
  // The null belongs to the first answer, which had a tool call but no text. "It says hello." is
  // absent because no request has followed that answer yet.
  expect(contentsOf(gateway)).toEqual([
    "What does it say?",
    null,
    // A lone surrogate, as left by cutting a text, would get the request rejected. So would an invalid name.
    '{"path":"a"} holds hello \ufffd',
    expect.stringMatching("I look again."),
    [
      { type: "text", text: "Here:" },
      { type: "image_url", image_url: { url: "data:image/png;base64,aGk=" } },
    ],
    'Error: There is no tool named "no_such_".',
  ]);

  // The totals begin anew with each run.
  await runtime.send({ sessionId, prompt: "Thanks.", userImages: ["data:image/png;base64,aGk="] });
  // Every reply reports 100 input tokens, so the three requests of the first turn count up to 300
  // and the single one of the second turn starts at 100 again.
  const totals = runtime.events.flatMap((event) => (event.type === "usage" ? [event.totalInputTokens] : []));
  expect(totals).toEqual([100, 200, 300, 100]);
});

test("each request begins with the bytes of the one before", async () => {
  const { connection } = await openGateway(call("look"), { text: "1" }, { text: "2" }, { text: "3" });
  const bodies: string[] = [];
  // Notes the exact string before passing it on, because parsing and writing it again could hide a
  // difference in bytes.
  const recordingFetch: ModelFetch = (url, request) => {
    bodies.push(request.body);
    return fetch(url, request);
  };
  const runtime = await openRuntime();
  const agent = {
    connection: { ...connection, fetch: recordingFetch },
    tools: [tool("look", async () => "x")],
  };
  const first = await runtime.start({ ...agent, prompt: "1" });
  await first.turn;
  await runtime.send({ sessionId: first.sessionId, prompt: "2" });
  // So does the first one of a later session that goes on with the conversation.
  const { dataFolder } = runtime;
  // A new runtime has no open sessions, so `readLiveMessages` has to take the history from the log
  // on disk.
  const later = createRuntime({ dataFolder, requestToolApproval: async () => ({ approved: true }) });
  const initialMessages = await later.readLiveMessages(first.sessionId);
  await (await later.start({ ...agent, initialMessages, prompt: "3" })).turn;
  // The first prompt takes two requests because of its tool call, the other two prompts one each.
  expect(bodies).toHaveLength(4);
  // `slice(1)` shifts the positions, so `index` points to the body before `body`. Without its
  // closing "]}" that body is an open message list, which the next one must continue; this holds
  // only while the messages come last in the body.
  for (const [index, body] of bodies.slice(1).entries()) {
    expect(body.startsWith(bodies[index]?.slice(0, -"]}".length) ?? "?")).toBe(true);
  }
});

test("text is passed on while the rest of the answer is still under way", async () => {
  // Six characters are "First,". After them the connection stays open but silent, so the turn
  // can't end by itself.
  const { connection } = await openGateway({ text: "First, and last", breakAfter: 6, breakBy: "silence" });
  const runtime = await openRuntime();
  const { reached, reach } = signpost();
  // Subscribed before the start, so that the first event can't slip by.
  runtime.subscribe(reach);
  const { sessionId } = await runtime.start({ connection, tools: [], prompt: "Go" });
  await reached;
  expect(runtime.events).toEqual([{ type: "content_start", contentType: "text", accumulated: "First," }]);
  // Ends the request that still hangs. The turn needs no handler here, as `start` has already
  // attached one.
  await runtime.abort(sessionId);
});

/**
 * Four characters, so "Half" is what arrives before the break.
 */
const half = { text: "Half an answer", breakAfter: 4 } as const;
// In the last row the break comes after the text, within the tool call. Calls enter the history
// only once the stream has completed, so just "Half" is kept and no call is left without a result.
test.each<[name: string, reply: Reply, error: RegExp, kept: string[]]>([
  ["refuses", refusals.minuteLimit, /429.*Too many requests per minute/, []],
  ["breaks off", half, /network error/i, ["Half"]],
  ["ends in the middle of a line", { ...half, breakBy: "half-line" }, /network error/i, ["Half"]],
  ["ends in a tool call", { text: "Half", ...call("look"), breakAfter: 5 }, /network error/i, ["Half"]],
])("when the gateway %s, one error tells it and the session goes on", async (_name, reply, error, kept) => {
  // The second reply is still there for the later `send`, which shows that the failed request
  // wasn't repeated.
  const { gateway, connection } = await openGateway(reply, { text: "Here I am again." });
  const runtime = await openRuntime();
  const { sessionId, turn } = await runtime.start({ connection, tools: [], prompt: "Go" });
  await expect(turn).rejects.toThrow(error);
  expect(runtime.events.at(-1)).toEqual({ type: "error", error: expect.stringMatching(error) });
  expect(kindsOf(runtime.events).filter((kind) => kind === "error" || kind === "done")).toEqual(["error"]);
  // The gateway reported no usage for the partial answer, so it is estimated.
  expect(runtime.events.some((event) => event.type === "usage" && event.outputTokens > 0)).toBe(
    kept.length > 0,
  );

  expect(await runtime.send({ sessionId, prompt: "Go on" })).toBe("done");
  // The partial answer goes back to the model between the two prompts. After a refusal nothing was
  // kept, so the prompts follow each other directly.
  expect(contentsOf(gateway)).toEqual(["Go", ...kept, "Go on"]);
});

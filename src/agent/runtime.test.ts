import { expect, test } from "vitest";
import type { AgentSetup } from "./agent.ts";
import { createRuntime } from "./runtime.ts";
import { kindsOf, never, openRuntime, signpost, tool } from "./testing/open-runtime.ts";
import {
  type Answer,
  begin,
  type ChatMessage,
  call,
  openGateway,
  refuse,
  say,
  sendEvent,
  sendText,
} from "./testing/scripted-gateway.ts";

const textsOf = (messages: readonly ChatMessage[] = []) => messages.map((message) => message.content);

test("a task goes from the message over tool calls to the answer", async () => {
  const picture = { type: "image", data: "aGk=", mediaType: "image/png" } as const;
  await using gateway = await openGateway(
    call(["look", { path: "a" }], ["show", {}], ["no such!", {}]),
    say("\n\n", "It says ", "hello."),
    say("Bye."),
  );
  const runtime = await openRuntime();
  const look = tool("look", async (input) => `${JSON.stringify(input)} holds hello${"🙂".charAt(0)}`);
  const show = tool("show", async () => [{ type: "text", text: "Here:" }, picture]);
  const agent: AgentSetup = { connection: gateway.connection, tools: [look, show] };
  const { sessionId, turn } = await runtime.start({ ...agent, prompt: "What does it say?" });
  expect(await turn).toBe("done");
  expect(kindsOf(runtime.events)).toEqual([
    "usage",
    ...["tool content_start", "tool content_end"],
    ...["tool content_start", "tool content_end"],
    ...["tool content_start", "tool content_end"],
    ...["text content_start", "text content_start", "text content_end"],
    ...["usage", "done"],
  ]);
  expect(runtime.events).toContainEqual({ type: "content_end", contentType: "text", text: "It says hello." });
  expect(textsOf(gateway.requests[1]?.messages)).toEqual([
    "What does it say?",
    null,
    '{"path":"a"} holds hello\ufffd',
    [
      { type: "text", text: "Here:" },
      { type: "image_url", image_url: { url: "data:image/png;base64,aGk=" } },
    ],
    'There is no tool named "no_such_".',
  ]);

  // The totals begin anew with each run.
  await runtime.send({ sessionId, prompt: "Thanks.", userImages: ["data:image/png;base64,aGk="] });
  const usage = runtime.events.filter((event) => event.type === "usage");
  expect(usage.map((event) => event.totalInputTokens)).toEqual([100, 200, 100]);
});

test("each request begins with the bytes of the one before", async () => {
  await using gateway = await openGateway(
    call(["look", { b: 1, a: 2 }]),
    say("One."),
    say("Two."),
    say("Three."),
  );
  const runtime = await openRuntime();
  const agent: AgentSetup = { connection: gateway.connection, tools: [tool("look", async () => "x")] };
  const first = await runtime.start({ ...agent, prompt: "1" });
  await first.turn;
  await runtime.send({ sessionId: first.sessionId, prompt: "2" });
  // So does the first one of a session that goes on with the conversation.
  const initialMessages = await createRuntime({
    dataFolder: runtime.dataFolder,
    requestToolApproval: never,
  }).readLiveMessages(first.sessionId);
  await (await runtime.start({ ...agent, initialMessages, prompt: "3" })).turn;
  const texts = gateway.requests.map((request) => request.text);
  expect(texts).toHaveLength(4);
  for (const [index, text] of texts.slice(1).entries()) {
    expect(text.startsWith(texts[index]?.slice(0, -"]}".length) ?? "?")).toBe(true);
  }
});

test("text is passed on while the rest of the answer is still under way", async () => {
  const heard = signpost();
  await using gateway = await openGateway(async (response) => {
    begin(response);
    sendText(response, "First");
    await heard.reached;
    sendText(response, " and last.");
    sendEvent(response, { choices: [{ delta: {}, finish_reason: "stop" }] });
    response.end();
  });
  const runtime = await openRuntime();
  runtime.subscribe(heard.reach);
  const { turn } = await runtime.start({ connection: gateway.connection, tools: [], prompt: "Go" });
  expect(await turn).toBe("done");
  expect(runtime.events).toContainEqual({
    type: "content_end",
    contentType: "text",
    text: "First and last.",
  });
  // Nobody counted this answer, yet it was not free.
  const usage = runtime.events.find((event) => event.type === "usage");
  expect(usage?.totalOutputTokens).toBeGreaterThan(0);
});

const half = '{"choices":[{"delta":{"content":"never';
const brokenAnswers: Record<string, [answer: Answer, error: RegExp, kept: string | undefined]> = {
  "refuses with a status and a body": [refuse(429, '{"error":{"code":"slow"}}'), /429.*"slow"/, undefined],
  "breaks off": [
    (response) => {
      begin(response);
      sendText(response, "Half");
      response.write("", () => response.destroy());
    },
    /network error/i,
    "Half",
  ],
  "ends in the middle of a line": [
    (response) => {
      begin(response);
      sendText(response, "Half");
      response.end(`data: ${half}`);
    },
    /network error/i,
    "Half",
  ],
  "ends in the middle of a tool call": [
    (response) => {
      begin(response);
      sendText(response, "Half");
      const function_ = { name: "look", arguments: '{"pa' };
      sendEvent(response, {
        choices: [{ delta: { tool_calls: [{ index: 0, id: "x", function: function_ }] } }],
      });
      response.end();
    },
    /network error/i,
    "Half",
  ],
  "sends an error within the stream": [
    (response) => {
      begin(response);
      sendText(response, "Half");
      sendEvent(response, { error: { code: "model_temporarily_unavailable" } });
      response.end();
    },
    /model_temporarily_unavailable/,
    "Half",
  ],
};

test.each(Object.entries(brokenAnswers))(
  "when the gateway %s, one error tells it and the session goes on",
  async (_case, [answer, error, kept]) => {
    await using gateway = await openGateway(answer, say("Here I am again."));
    const runtime = await openRuntime();
    const { sessionId, turn } = await runtime.start({
      connection: gateway.connection,
      tools: [],
      prompt: "Go",
    });
    await expect(turn).rejects.toThrow(error);
    const last = runtime.events.at(-1);
    expect(last).toEqual({ type: "error", error: expect.stringMatching(error) });
    expect(kindsOf(runtime.events).filter((type) => type === "error" || type === "done")).toEqual(["error"]);

    expect(await runtime.send({ sessionId, prompt: "Go on" })).toBe("done");
    expect(textsOf(gateway.requests[1]?.messages)).toEqual(kept ? ["Go", kept, "Go on"] : ["Go", "Go on"]);
  },
);

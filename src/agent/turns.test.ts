import { expect, test } from "vitest";
import type { CompactHistory } from "./agent.ts";
import { kindsOf, openRuntime, signpost, tool } from "./testing/open-runtime.ts";
import { call, openGateway, refuse, say } from "./testing/scripted-gateway.ts";

test("calls that allow it wait and run side by side, the others one after another", async () => {
  await using gateway = await openGateway(
    call(["read", {}], ["read", {}], ["write", {}], ["write", {}], ["read", {}]),
    say("Done."),
  );
  const steps: string[] = [];
  const bothAsked = signpost();
  const runtime = await openRuntime({
    requestToolApproval: async ({ toolName }) => {
      steps.push(`${toolName}?`);
      if (steps.length === 2) bothAsked.reach();
      await bothAsked.reached;
      return { approved: true };
    },
  });
  const run = (name: string) => async () => {
    steps.push(name);
    return "";
  };
  const tools = [tool("read", run("read"), "parallel"), tool("write", run("write"))];
  await (await runtime.start({ connection: gateway.connection, tools, prompt: "Go" })).turn;
  expect(steps.join(" ")).toBe("read? read? read read write? write write? write read? read");
});

test("the model reads refusals and failures, and what hooks add to a result", async () => {
  await using gateway = await openGateway(call(["push", {}], ["fail", {}], ["read", {}]), say("Done."));
  const runtime = await openRuntime({
    requestToolApproval: async ({ toolName }) =>
      toolName === "push" ? { approved: false, reason: "The person said no." } : { approved: true },
  });
  const tools = [
    tool("push", () => Promise.reject(new Error("must not run"))),
    tool("fail", () => Promise.reject(new Error("disk full"))),
    tool("read", async () => "secret line"),
  ];
  const hooks = {
    beforeTool: () => {
      throw new Error("a broken hook");
    },
    afterTool: (_call: unknown, { isError }: { isError: boolean }) =>
      isError ? undefined : { output: "line", context: "A rule for this file." },
  };
  await (await runtime.start({ connection: gateway.connection, tools, hooks, prompt: "Go" })).turn;
  const results = gateway.requests[1]?.messages.slice(2).map((message) => message.content);
  expect(results).toEqual(["The person said no.", "Error: disk full", "line\n\nA rule for this file."]);
  const ends = runtime.events.filter((event) => event.type === "content_end" && event.contentType === "tool");
  expect(ends).toMatchObject([{ error: "The person said no." }, { error: "disk full" }, { output: "line" }]);
});

test("a steering message joins the turn, also in its last step, and is refused after it", async () => {
  await using gateway = await openGateway(call(["work", {}]), say("Done."), say("Done, in blue."));
  const runtime = await openRuntime();
  const steer = (prompt: string) => runtime.send({ sessionId, prompt, delivery: "steer" });
  const work = tool("work", async () => `${await steer("Hurry")}`);
  let isFirst = true;
  runtime.subscribe(({ payload }) => {
    if (!("event" in payload) || !isFirst) return;
    if (payload.event.type === "content_end" && payload.event.contentType === "text") {
      isFirst = false;
      void steer("In blue");
    }
  });
  const { sessionId, turn } = await runtime.start({
    connection: gateway.connection,
    tools: [work],
    prompt: "Go",
  });
  expect(await turn).toBe("done");
  expect(gateway.requests.at(-1)?.messages.map((message) => message.content)).toEqual([
    ...["Go", null, "steered", "Hurry"],
    ...["Done.", "In blue"],
  ]);
  expect(await steer("Too late")).toBe("missed");
});

test("a listener may send the next message as soon as it hears of the end", async () => {
  await using gateway = await openGateway(say("One."), say("Two."));
  const runtime = await openRuntime();
  const { reached, reach } = signpost();
  let isFirst = true;
  runtime.subscribe(({ payload }) => {
    if (!("event" in payload) || payload.event.type !== "done" || !isFirst) return;
    isFirst = false;
    void runtime.send({ sessionId: payload.sessionId, prompt: "2" }).then(reach);
  });
  await runtime.start({ connection: gateway.connection, tools: [], prompt: "1" });
  await reached;
  expect(kindsOf(runtime.events).filter((kind) => kind === "done")).toHaveLength(2);
});

const tooLong = refuse(400, '{"error":{"code":"context_length_exceeded"}}');
const shorten: CompactHistory = () => ({ messages: [{ role: "user", content: "Summary" }] });
const keep: CompactHistory = ({ messages }) => ({ messages: structuredClone(messages) });

test.each([
  ["a shorter history gets another try", shorten, [tooLong, say("Fine.")], 2, true],
  ["a history that stays the same gets none", keep, [tooLong, say("Fine.")], 1, false],
  ["a second refusal is the end", shorten, [tooLong, tooLong, say("Fine.")], 2, false],
])("when the gateway finds a request too long, %s", async (_case, compact, answers, requests, succeeds) => {
  await using gateway = await openGateway(...answers);
  const runtime = await openRuntime();
  const modes: string[] = [];
  const { turn } = await runtime.start({
    connection: gateway.connection,
    tools: [],
    compact: (request) => {
      modes.push(request.mode);
      return compact(request);
    },
    prompt: "A long story",
  });
  if (succeeds) await turn;
  else await expect(turn).rejects.toThrow("context_length_exceeded");
  expect(gateway.requests).toHaveLength(requests);
  expect(modes).toEqual(["overflow_recovery"]);
});

test("a history that can't be made smaller is not compacted again before each request", async () => {
  await using gateway = await openGateway(
    call(["work", {}]),
    call(["work", {}]),
    call(["work", {}]),
    say("Done."),
  );
  const runtime = await openRuntime();
  let count = 0;
  const { turn } = await runtime.start({
    connection: { ...gateway.connection, contextTokens: 50 },
    tools: [tool("work", async () => "ok")],
    compact: ({ budget }) => {
      expect(budget.request.inputTokens).toBeGreaterThanOrEqual(budget.request.triggerTokens);
      count++;
      return undefined;
    },
    prompt: "x".repeat(4_000),
  });
  await turn;
  expect(count).toBe(1);
});

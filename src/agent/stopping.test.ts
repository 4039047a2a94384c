import { expect, test } from "vitest";
import type { AgentSetup } from "./agent.ts";
import type { Runtime } from "./runtime.ts";
import { kindsOf, never, openRuntime, signpost, tool } from "./testing/open-runtime.ts";
import { type Answer, begin, call, openGateway, say, sendText } from "./testing/scripted-gateway.ts";

interface State {
  readonly answer?: Answer;
  readonly setup?: Partial<AgentSetup>;
  readonly approve?: () => Promise<void>;
}

/** Each comes to a point from which the agent doesn't go on by itself, and calls `hang` there. */
const states: Record<string, (hang: () => Promise<void>) => State> = {
  "waits for the first byte": (hang) => ({ answer: hang }),
  "reads an answer": (hang) => ({
    answer: (response) => {
      begin(response);
      sendText(response, "So far");
      response.write("", hang);
    },
  }),
  "waits for an approval": (hang) => ({ approve: hang }),
  "runs a tool that doesn't listen": (hang) => ({
    setup: { tools: [tool("work", () => hang().then(() => "done"))] },
  }),
  "compacts its history": (hang) => ({ setup: { compact: () => hang().then(() => undefined) } }),
  "waits for the hook beforeModel": (hang) => ({
    setup: { hooks: { beforeModel: () => hang().then(() => undefined) } },
  }),
  "waits for the hook beforeTool": (hang) => ({ setup: { hooks: { beforeTool: hang } } }),
  "waits for the hook afterTool": (hang) => ({
    setup: { hooks: { afterTool: () => hang().then(() => undefined) } },
  }),
  "waits for the hook afterRun": (hang) => ({ answer: say("Done."), setup: { hooks: { afterRun: hang } } }),
};

async function startAgent(state: State, gateway: Awaited<ReturnType<typeof openGateway>>) {
  const { setup, approve } = state;
  gateway.answerNext(state.answer ?? call(["work", {}], ["work", {}]));
  const requestToolApproval = async () => {
    await approve?.();
    return { approved: true };
  };
  const runtime = await openRuntime({ requestToolApproval });
  const connection = { ...gateway.connection, contextTokens: setup?.compact ? 1 : undefined };
  const tools = [tool("work", async () => "done")];
  const session = await runtime.start({ connection, tools, ...setup, prompt: "Go" });
  return { runtime, ...session };
}

test.each(Object.entries(states))(
  "an agent that %s stops within a second and can go on",
  async (_name, state) => {
    const { reached, reach } = signpost();
    let hangs = true;
    await using gateway = await openGateway();
    const hang = () => {
      reach();
      return hangs ? never() : Promise.resolve();
    };
    const { runtime, sessionId, turn } = await startAgent(state(hang), gateway);
    await reached;
    const counts = [gateway.requests.length, runtime.events.length];

    const startedAt = performance.now();
    await runtime.abort(sessionId, "the person said so");
    expect(performance.now() - startedAt).toBeLessThan(1_000);
    expect(await turn).toBe("aborted");
    expect([gateway.requests.length, runtime.events.length]).toEqual(counts);

    hangs = false;
    gateway.answerNext(say("Back."), say("Back."));
    expect(await runtime.send({ sessionId, prompt: "Go on" })).toBe("done");
    const results = gateway.requests.at(-1)?.messages.filter((message) => message.role === "tool") ?? [];
    for (const { content } of results) expect(content).toMatch(/^done$|the person said so/);
  },
);

test.each(Object.entries(states).slice(2))(
  "an agent that %s can be stopped from there",
  async (_name, state) => {
    await using gateway = await openGateway();
    const started = signpost();
    let runtime: Runtime | undefined;
    let sessionId = "";
    const stop = async () => {
      await started.reached;
      await runtime?.abort(sessionId);
    };
    const agent = await startAgent(state(stop), gateway);
    ({ runtime, sessionId } = agent);
    started.reach();
    expect(await agent.turn).toBe("aborted");
    expect(gateway.requests.length).toBeLessThan(2);
  },
);

test("a listener that stops the agent at its usage keeps the tool calls from running", async () => {
  await using gateway = await openGateway(call(["work", {}]));
  const approvals: string[] = [];
  const runtime = await openRuntime({
    requestToolApproval: async ({ toolName }) => {
      approvals.push(toolName);
      return { approved: true };
    },
  });
  runtime.subscribe(({ payload }) => runtime.abort(payload.sessionId));
  const tools = [tool("work", async () => "done")];
  const { turn } = await runtime.start({ connection: gateway.connection, tools, prompt: "Go" });
  expect(await turn).toBe("aborted");
  expect(kindsOf(runtime.events)).toEqual(["usage"]);
  expect(approvals).toEqual([]);
});

test("an ended session is silent and takes no message; a closed runtime tells whose work it cut off", async () => {
  const { reached, reach } = signpost();
  await using gateway = await openGateway(reach);
  const runtime = await openRuntime();
  const agent = { connection: gateway.connection, tools: [], prompt: "Go" };
  const one = await runtime.start(agent);
  await runtime.stop(one.sessionId);
  await expect(runtime.send({ sessionId: one.sessionId, prompt: "Still there?" })).rejects.toThrow();
  expect(await runtime.readLiveMessages(one.sessionId)).toEqual([{ role: "user", content: "Go" }]);

  const other = await runtime.start(agent);
  await reached;
  const ended: string[] = [];
  runtime.subscribe((event) => event.type === "ended" && ended.push(event.payload.sessionId));
  await runtime.dispose();
  expect(ended).toEqual([other.sessionId]);
  expect(runtime.events).toEqual([]);
});

/*
 * Stops a running agent at many points of its turn and checks that the turn ends as "aborted",
 * that neither requests nor events follow, and that the session can still take a message.
 * `startWaiting` builds a runtime whose turn runs into a given callback, and `expectToStop` holds
 * the assertions that several tests share. Signposts tell a test when the turn has got to the
 * point of interest, so no test relies on a delay. The last tests cover a message sent right after
 * the stop, a listener that stops the agent, and the end of sessions and runtimes.
 */
import { expect, test } from "vitest";
import type { Gateway } from "../../tools/gateway/gateway.ts";
import type { AgentSetup } from "./agent.ts";
import type { StartedSession } from "./runtime.ts";
import {
  call,
  contentsOf,
  kindsOf,
  never,
  openGateway,
  openRuntime,
  signpost,
  tool,
} from "./testing/open-runtime.ts";

/**
 * The counts are taken without an await before `abort`, so a request or event that appears in the
 * second count came after the stop was asked for.
 */
async function expectToStop(
  agent: StartedSession & { runtime: Awaited<ReturnType<typeof openRuntime>> },
  gateway: Gateway,
) {
  const { runtime, sessionId, turn } = agent;
  const counts = [gateway.chats.length, runtime.events.length];
  await runtime.abort(sessionId, "the person said so");
  expect(await turn).toBe("aborted");
  expect([gateway.chats.length, runtime.events.length]).toEqual(counts);
}

// The columns are the gateway's reply, the number of events to wait for, and the contents of the
// request that follows the stop. In the second row the reply breaks after 6 characters, so "So
// far" stays in the history between the two prompts. In the first row nothing was said, and no
// answer stands between them.
test.each([
  ["waits for the first byte", { waitMs: Number.POSITIVE_INFINITY }, 0, ["Go", "Go on"]],
  [
    "reads an answer",
    { text: "So far, so good", breakAfter: 6, breakBy: "silence" },
    1,
    ["Go", "So far", "Go on"],
  ],
] as const)("an agent that %s stops at once and can go on", async (_name, reply, events, said) => {
  const { gateway, connection } = await openGateway(reply, { text: "Back." });
  const runtime = await openRuntime();
  const session = await runtime.start({ connection, tools: [], prompt: "Go" });
  // The stop must hit a request that is under way. With 0 expected events it is the count of chats
  // that makes this wait.
  await expect.poll(() => [gateway.chats.length, runtime.events.length]).toEqual([1, events]);
  await expectToStop({ runtime, ...session }, gateway);
  expect(await runtime.send({ sessionId: session.sessionId, prompt: "Go on" })).toBe("done");
  expect(contentsOf(gateway)).toEqual(said);
});

type Callbacks = Partial<AgentSetup> & { readonly approve?: () => Promise<unknown> };

/** Each calls `wait` at a different point of the turn. */
const callbacks: Record<string, (wait: () => Promise<undefined>) => Callbacks> = {
  "an approval": (wait) => ({ approve: wait }),
  "a tool that doesn't listen": (wait) => ({ tools: [tool("work", async () => (await wait()) ?? "done")] }),
  "the compaction of its history": (wait) => ({ compact: wait }),
  "the hook beforeModel": (wait) => ({ hooks: { beforeModel: wait } }),
  "the hook beforeTool": (wait) => ({ hooks: { beforeTool: wait } }),
  "the hook afterTool": (wait) => ({ hooks: { afterTool: wait } }),
  "the hook afterRun": (wait) => ({ hooks: { afterRun: wait } }),
};

/**
 * The hook afterRun is called once the turn has its final answer, so its case gets a plain text;
 * the others get two tool calls. A limit of 1 context token makes compaction due, and is set just
 * for the case that has `compact`. `setup` is spread after `tools`, so that a case can bring its
 * own tool.
 */
async function startWaiting({ approve, ...setup }: Callbacks) {
  const { gateway, connection } = await openGateway(
    setup.hooks?.afterRun ? { text: "Done." } : call("work", "work"),
  );
  const requestToolApproval = async () => {
    await approve?.();
    return { approved: true };
  };
  const runtime = await openRuntime({ requestToolApproval });
  const session = await runtime.start({
    connection: { ...connection, contextTokens: setup.compact && 1 },
    tools: [tool("work", async () => "done")],
    ...setup,
    prompt: "Go",
  });
  return { gateway, runtime, ...session };
}

test.each(Object.entries(callbacks))(
  "an agent that waits for %s stops and can go on",
  async (_name, setup) => {
    const { reached, reach } = signpost();
    // The callback hangs during the first turn and passes in the second, which may run into it
    // again. Calling `reach` once more does nothing, as its promise is already resolved.
    let hangs = true;
    const agent = await startWaiting(
      setup(async () => {
        reach();
        if (hangs) await never();
        return undefined;
      }),
    );
    await reached;
    await expectToStop(agent, agent.gateway);
    hangs = false;
    expect(await agent.runtime.send({ sessionId: agent.sessionId, prompt: "Go on" })).toBe("done");
    // A result comes either from a tool that ran, as "done", or from closing an unanswered call,
    // with the reason of the stop in it.
    const results = agent.gateway.chats.at(-1)?.messages.filter((message) => message.role === "tool") ?? [];
    for (const { content } of results) expect(content).toMatch(/^done$|the person said so/);
  },
);

test.each(Object.entries(callbacks))("an agent can be stopped from within %s", async (_name, setup) => {
  const started = signpost();
  // The real `stop` needs the session's id, which is known after `startWaiting` returns, while the
  // callback may run earlier. It therefore waits for `started`, which is reached after `stop` has
  // been replaced. The callback awaits the abort, so this would hang if the abort waited for the
  // callback in turn.
  let stop = async (): Promise<void> => {};
  const agent = await startWaiting(
    setup(async () => {
      await started.reached;
      await stop();
      return undefined;
    }),
  );
  stop = () => agent.runtime.abort(agent.sessionId);
  started.reach();
  expect(await agent.turn).toBe("aborted");
  // One request or none, depending on where the callback sits. A second one would mean that the
  // turn went on.
  expect(agent.gateway.chats.length).toBeLessThan(2);
});

test("the next message may follow the stop at once", async () => {
  const { gateway, connection } = await openGateway(call("work"), { text: "Back." });
  const { reached, reach } = signpost();
  const work = tool("work", () => {
    reach();
    return never();
  });
  const runtime = await openRuntime();
  const { sessionId, turn } = await runtime.start({ connection, tools: [work], prompt: "Go" });
  await reached;
  // Not awaited on purpose: `send` meets a turn that is aborted but may not have ended.
  // `Session.run` accepts that and starts its work when the earlier turn has settled, so the open
  // tool call has its result before "Go on" is appended.
  void runtime.abort(sessionId);
  expect(await runtime.send({ sessionId, prompt: "Go on" })).toBe("done");
  expect(await turn).toBe("aborted");
  expect(contentsOf(gateway)).toEqual(["Go", null, expect.stringContaining("interrupted"), "Go on"]);
});

test("a listener that stops the agent at its usage keeps the tool calls from running", async () => {
  const { connection } = await openGateway(call("work"));
  const approvals: string[] = [];
  const runtime = await openRuntime({
    requestToolApproval: async ({ toolName }) => {
      approvals.push(toolName);
      return { approved: true };
    },
  });
  // This listener is added after the recording one of `openRuntime`. The answer has no text, so
  // its usage is the first event, and it comes before approval is asked for.
  runtime.subscribe(({ payload }) => void runtime.abort(payload.sessionId));
  const { turn } = await runtime.start({
    connection,
    tools: [tool("work", async () => "done")],
    prompt: "Go",
  });
  expect(await turn).toBe("aborted");
  expect(kindsOf(runtime.events)).toEqual(["usage"]);
  expect(approvals).toEqual([]);
});

test("an ended session is silent and takes no message; a closed runtime tells whose work it cut off", async () => {
  const silence = { waitMs: Number.POSITIVE_INFINITY };
  const { gateway, connection } = await openGateway(silence, silence);
  const runtime = await openRuntime();
  const agent = { connection, tools: [], prompt: "Go" };
  const one = await runtime.start(agent);
  await runtime.stop(one.sessionId);
  await expect(runtime.send({ sessionId: one.sessionId, prompt: "Still there?" })).rejects.toThrow();
  expect(await runtime.readLiveMessages(one.sessionId)).toEqual([{ role: "user", content: "Go" }]);

  // Asked for before the start, so that the request can't slip by. Awaiting it makes sure that the
  // second session is at work when the runtime is closed.
  const request = gateway.nextRequest();
  const other = await runtime.start(agent);
  await request;
  const ended: string[] = [];
  runtime.subscribe((event) => event.type === "ended" && ended.push(event.payload.sessionId));
  await runtime.dispose();
  expect(ended).toEqual([other.sessionId]);
  expect(runtime.events).toEqual([]);
});

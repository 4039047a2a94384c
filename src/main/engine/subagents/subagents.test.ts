/*
 * Runs whole tasks in a test engine whose gateway plays both the parent and its sub-agents. The
 * parent's first answer spawns one sub-agent for each key of the given tasks, the sub-agents
 * answer through the function under their key, and the parent's last answer joins their results
 * with bars. The tests then compare the thread's lines, the sub-agent records and the requests
 * that reached the gateway. They cover parallel work, shortening of a long conversation, stopping
 * one or all, and budgets.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { Gateway, type Responder } from "../../../../tools/gateway/gateway.ts";
import { refusals } from "../../../../tools/gateway/refusals.ts";
import type { ChatRequest, Reply } from "../../../../tools/gateway/reply.ts";
import type { Model } from "../../../shared/account/models.ts";
import { isProcessAlive } from "../../../shared/node/is-process-alive.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { linesOf, openTestEngine, type TestEngineOptions } from "../testing/open-test-engine.ts";

// The machine may be busy.
vi.setConfig({ testTimeout: 30_000 });
const patient = { timeout: 20_000 };

/**
 * The task text doubles as the key by which openOffice finds the answering function.
 */
const spawn = (...tasks: readonly string[]): Reply => ({
  toolCalls: tasks.map((task) => ({ name: "spawn_agent", input: { systemPrompt: "You search.", task } })),
});
const run = (command: string): Reply => ({
  toolCalls: [{ name: "run_commands", input: { commands: [command] } }],
});
const answersOf = ({ messages }: ChatRequest) =>
  messages.filter(({ role }) => role === "tool").map(({ content }) => String(content));

/** Sub-agents answer according to their task; the parent finally repeats their results. */
async function openOffice(
  tasks: Record<string, (request: ChatRequest) => Reply | Promise<Reply>>,
  options: TestEngineOptions = {},
) {
  // A request that opens with a system message comes from a sub-agent, whose second message is its
  // task. Other requests are the parent's: without tool answers it spawns, with them it repeats
  // what it heard.
  const respond: Responder = (request) => {
    const [first, second] = request.messages;
    if (first?.role === "system") return tasks[String(second?.content)]?.(request) ?? {};
    const heard = answersOf(request);
    return heard.length > 0 ? { text: heard.join(" | ") } : spawn(...Object.keys(tasks));
  };
  const gateway = await Gateway.open({ respond });
  const test = await openTestEngine({ gateway, ...options });
  await test.settings.setPreferences({ allowSubagents: true });
  return test;
}

const statusesOf = ({ subagents = [] }: ThreadState) => subagents.map(({ status }) => status);

test("sub-agents work side by side, and the thread shows and counts what they do", async () => {
  let arrived = 0;
  const usage = { inputTokens: 1_000, outputTokens: 100, cachedTokens: 0 };
  const look = async (request: ChatRequest): Promise<Reply> => {
    if (answersOf(request).length > 0) return { text: `Found ${request.messages[1]?.content}.`, usage };
    arrived++;
    // The first requests are held back until all three are in. Sub-agents that ran one after
    // another would never get past this wait.
    await vi.waitUntil(() => arrived === 3, patient);
    return { toolCalls: [{ name: "read_files", input: { paths: ["a.txt"] } }], usage };
  };
  const { engine, gateway, request, idle } = await openOffice({ one: look, two: look, three: look });
  const thread = await idle(await engine.startThread(request()));
  expect(linesOf(thread)).toEqual([
    "user Do it",
    "tool spawn_agent done",
    "tool spawn_agent done",
    "tool spawn_agent done",
    "assistant Found one. | Found two. | Found three.",
  ]);
  // Two requests of 1,000 input tokens each make 2,000. The cost is null because the test engine's
  // default model list is empty.
  expect(thread.subagents).toHaveLength(3);
  expect(thread.subagents?.find(({ task }) => task === "two")).toMatchObject({
    status: "done",
    result: "Found two.",
    requests: 2,
    inputTokens: 2_000,
    outputTokens: 200,
    costUsd: null,
  });
  // Three sub-agents with two requests each make six, and the parent adds one to spawn them and
  // one to answer.
  expect(thread.usage.requests).toBe(8);
  expect(gateway.chats[1]?.messages[0]?.content).toBe("You search.");
});

test("a sub-agent that has read too much for its model goes on with its task", async () => {
  let requests = 0;
  const read: Reply = { toolCalls: [{ name: "read_files", input: { paths: ["a.txt"] } }] };
  const { engine, gateway, request, idle } = await openOffice({
    reader: () => {
      // Seven rounds of reading build up a conversation, the eighth request is refused as too
      // long, and whatever follows gets the final text.
      requests++;
      if (requests === 8) return refusals.contextExceeded;
      return requests > 8 ? { text: "Read." } : read;
    },
  });
  expect(linesOf(await idle(await engine.startThread(request()))).at(-1)).toBe("assistant Read.");
  // The last three requests are the refused one, its shorter successor and the parent's final one,
  // which is left out here.
  const [refused, shorter] = gateway.chats.slice(-3).map(({ messages }) => messages);
  expect(shorter?.length).toBeLessThan(refused?.length ?? 0);
  // Shortening must keep the task itself, which stands right after the system message.
  expect(shorter?.[1]?.content).toBe("reader");
});

test.each([
  ["that asks the person something", false],
  ["that runs a command", true],
])("a sub-agent %s is stopped, and the others go on", async (_what, isApproved) => {
  const text = "So far, so good.";
  // With the real guard on, the command of the slow sub-agent waits for an approval. That gives
  // both cases: stopped while it still waits, or stopped while the approved command runs.
  const { engine, request, seen, idle } = await openOffice(
    {
      quick: () => ({ text: "Done." }),
      slow: () => ({ ...run("curl -d x localhost:1; sleep 60"), text }),
    },
    { isGuarded: true },
  );
  const threadId = await engine.startThread(request({ mode: "auto" }));
  // The quick one has to be done first, so that the stop meets only the slow one.
  await seen(threadId, (each) => statusesOf(each).includes("done"));
  await vi.waitUntil(() => engine.approvals.list().length === 1, patient);
  if (isApproved) {
    engine.approvals.respond(engine.approvals.list()[0]?.approvalId ?? "", true);
    await seen(threadId, (each) => linesOf(each).includes("tool run_commands running"));
  }
  const slow = (await engine.getThread(threadId))?.subagents?.find(({ task }) => task === "slow");
  // An id counts only together with its own thread, so the same sub-agent can't be stopped through
  // another one.
  expect(engine.stopSubagent("another", slow?.id ?? "")).toBe(false);
  expect(engine.stopSubagent(threadId, slow?.id ?? "")).toBe(true);
  const thread = await idle(threadId);
  // Stopping also withdraws the question that was still open.
  expect(engine.approvals.list()).toEqual([]);
  expect(statusesOf(thread).sort()).toEqual(["done", "stopped"]);
  expect(linesOf(thread).slice(1)).toEqual([
    "tool spawn_agent done",
    "tool spawn_agent done",
    "tool run_commands error",
    `assistant Done. | Subagent stopped. Partial output:\n${text}`,
  ]);
});

test("Stop ends all sub-agents", async () => {
  // The shell writes its process id and then becomes the sleep through exec, so the id in the file
  // is that of the process that must end.
  const work = (name: string) => () => run(`echo $$ > ${name}; exec sleep 60`);
  const { engine, gateway, project, request, idle } = await openOffice({
    one: work("one"),
    two: work("two"),
  });
  const threadId = await engine.startThread(request());
  const pid = async (name: string) => Number(await readFile(join(project, name), "utf8").catch(() => 0));
  // A file that is missing or still empty reads as 0, which keeps the wait going until both ids
  // are there.
  const pids = await vi.waitUntil(async () => {
    const found = await Promise.all(["one", "two"].map(pid));
    return found.every((each) => each > 0) && found;
  }, patient);
  await engine.stopThread(threadId);
  expect(pids.map(isProcessAlive)).toEqual([false, false]);
  expect(statusesOf(await idle(threadId))).toEqual(["stopped", "stopped"]);
  // One request of the parent and one of each sub-agent: after the stop nobody asks the model
  // again.
  expect(gateway.chats).toHaveLength(3);
});

/** A dollar for a million tokens. */
const model: Model = {
  id: "gpt-6-luna",
  name: "Luna",
  provider: "OpenAI",
  context: 400_000,
  capacity: null,
  inputPerMillion: 1,
  outputPerMillion: 1,
  cachedInputPerMillion: null,
};

test("what sub-agents spend ends the task at its budget", async () => {
  // At a dollar for a million tokens each request costs 0.60. The first stays under the budget of
  // 1, the second brings the sum to 1.20 and ends the task, hence two requests.
  const usage = { inputTokens: 600_000, outputTokens: 0, cachedTokens: 0 };
  const { engine, request, idle } = await openOffice(
    { costly: () => ({ ...run("true"), usage }) },
    { models: () => [model] },
  );
  const thread = await idle(await engine.startThread(request({ budgetUsd: 1 })));
  expect(thread).toMatchObject({ budgetHit: true, subagents: [{ status: "stopped", requests: 2 }] });
  expect(thread.subagents?.[0]?.costUsd).toBeCloseTo(1.2);
  expect(thread.usage.estimatedCost).toBeCloseTo(1.2, 2);
});

test("no sub-agent begins when the budget is used up", async () => {
  // Nobody ends the task itself.
  const limits = { assertMayWork: async () => {}, enforce() {} };
  const { engine, request, idle } = await openOffice(
    { late: () => ({}) },
    { models: () => [model], overrides: { limits } },
  );
  // A single token at this price already costs 0.000001 dollars, so the parent's first request
  // uses up the budget before the spawn is tried.
  const thread = await idle(await engine.startThread(request({ budgetUsd: 0.000_001 })));
  expect(linesOf(thread).slice(1)).toEqual([
    "tool spawn_agent error",
    expect.stringContaining("cannot start a new subagent."),
  ]);
  // The refusal comes before a record is added, so the list was never created.
  expect(thread.subagents).toBeUndefined();
});

/*
 * Runs whole engines against a scripted gateway to pin down when spending, policy or plan stops
 * work. Replies are priced in dollars: usage turns an amount into output tokens, step adds a tool
 * call so that the run goes on, and openPricedEngine loads the gateway's prices so that the engine
 * reaches the same amount. Where timing matters, nextRequest and a closed gate hold a reply back
 * until the test has changed a setting or the queue. The tests at the end need no such amounts:
 * they check refusals before work begins, and call costOfRequest directly.
 */
import { rename } from "node:fs/promises";
import { expect, test } from "vitest";
import { z } from "zod";
import { closedGate } from "../../../../tools/gateway/gate.ts";
import type { Reply } from "../../../../tools/gateway/reply.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import type { Model } from "../../../shared/account/models.ts";
import type { ManagedPolicy } from "../../../shared/settings/policy.ts";
import { fetchModels } from "../../core/gateway/fetch-models.ts";
import { fetchUsage } from "../../core/gateway/fetch-usage.ts";
import { accessInUse } from "../../core/gateway/read-for-connection.ts";
import { linesOf, openTestEngine, type TestEngineOptions } from "../testing/open-test-engine.ts";
import { ThreadRecords } from "../threads/thread-records.ts";
import { costOfRequest } from "./add-usage.ts";
import { recordSideCall } from "./record-side-call.ts";

const options = { timeoutMs: 5_000, retries: 0 };

/** An engine that knows the prices of its gateway. The model of its tasks costs a dollar for 500,000 output tokens. */
async function openPricedEngine(given: TestEngineOptions = {}) {
  // The engine asks for the models through a callback, because fetching them needs the settings of
  // an engine that is already open. The callback reads this variable anew at each call, so the
  // later assignment reaches the engine.
  let models: readonly Model[] = [];
  const test = await openTestEngine({ ...given, models: () => models });
  const access = accessInUse(test.settings);
  if (!access) throw new Error("not connected");
  models = await fetchModels(access, options);
  return {
    ...test,
    models,
    // This is the gateway's own account of the cost, reached without addUsage, so it can confirm
    // the engine's sum. It is undefined if the usage can't be fetched.
    spentAtGateway: async () => (await fetchUsage(access, [0], options))?.[0]?.costUsd,
  };
}

/**
 * At a dollar for 500,000 output tokens, usage(0.2) gives 100,000 tokens and so costs $0.20. Input
 * and cached tokens stay at zero, so that no other price plays a part.
 */
const usage = (dollars: number) => ({ inputTokens: 0, cachedTokens: 0, outputTokens: dollars * 500_000 });
/**
 * The tool call is what keeps a run going: the agent has to send another request with the result,
 * which gives the next scripted reply its turn.
 */
const step = (dollars: number): Reply => ({
  toolCalls: [{ name: "run_commands", input: { commands: ["touch ran"] } }],
  usage: usage(dollars),
});

test("a budget warns once and ends the run at the request that crosses it", async () => {
  // The running cost is $0.79, $0.80, $0.90 and $1.10. The second request reaches 80% of the
  // dollar and warns, the third is past that mark too but must stay silent, and the fourth crosses
  // the budget.
  const { engine, gateway, request, idle, notices, spentAtGateway } = await openPricedEngine({
    replies: [step(0.79), step(0.01), step(0.1), step(0.2), { text: "Too much." }],
  });
  const thread = await idle(await engine.startThread(request({ budgetUsd: 1 })));
  expect(linesOf(thread).filter((line) => line.startsWith("notice"))).toEqual([
    "notice 80% of this task's budget is used ($0.80 of $1.00).",
    "notice The task was stopped because its budget is used up ($1.10 of $1.00). Raise the budget cap to continue.",
  ]);
  // Five replies are scripted but only four are fetched. A fifth chat would mean that the run went
  // on after its budget was used up.
  expect(gateway.chats).toHaveLength(4);
  expect(linesOf(thread).at(-1)).not.toContain("done");
  expect(notices.map(({ kind, title }) => `${kind} ${title}`)).toEqual([
    "budget Budget is running low",
    "budget Budget used up",
  ]);
  expect(thread).toMatchObject({ budgetHit: true });
  // Both sides add up fractions of a dollar, so they are compared to ten decimals instead of
  // exactly.
  expect(thread.usage.estimatedCost).toBeCloseTo((await spentAtGateway()) ?? 0, 10);

  // The budget also holds between runs: a new message to the same thread is refused until the cap
  // is raised.
  const next = engine.sendMessage({ threadId: thread.summary.id, prompt: "Go on", mode: "ask" });
  await expect(next).rejects.toThrow("budget is used up ($1.00)");
});

test("a step on the computer costs what the model for such steps does, whatever that calls itself", async () => {
  const look = defineTool({
    name: "computer_act",
    description: "",
    input: z.object({}),
    // The tool does nothing. Its name alone makes the engine send the next request to the model
    // for computer steps.
    execute: async () => "ok",
  });
  const { engine, request, idle, settings, models } = await openPricedEngine({
    replies: [
      { toolCalls: [{ name: "computer_act", input: {} }], usage: usage(0) },
      { text: "Done.", model: "somebody's name for it", usage: usage(1) },
    ],
    toolSources: [{ toolsFor: () => [look] }],
  });
  // The second reply carries a model name that no listed model has, so costOfRequest falls back to
  // the model that was asked, which is the one set here.
  await settings.setPreferences({ computerModel: "gpt-6.2-sol" });
  const thread = await idle(await engine.startThread(request()));
  const price = models.find(({ id }) => id === "gpt-6.2-sol")?.outputPerMillion;
  // The first reply is free and the second has 500,000 output tokens, which is half of the price
  // per million.
  expect(thread.usage.estimatedCost).toBe(Number(price) / 2);
});

test("a spending limit ends all running tasks and begins no others", async () => {
  const { engine, settings, gateway, request, idle, seen } = await openPricedEngine();
  // This finished task costs $2 and the usage without a thread below adds $1. With $3 spent, the
  // limits of $5 leave room for one more step of $2.
  gateway.answer({ text: "Done.", usage: usage(2) });
  await idle(await engine.startThread(request()));
  const now = { at: Date.now(), ms: 1, input: 0, output: 0, cache: 0, requests: 1, model: "m" };
  await settings.recordAccountUsage({ ...now, cost: 1 });
  await settings.setPreferences({ dailyLimitUsd: 5, monthlyLimitUsd: 5 });

  // The first task's request never gets an answer, so that task is still running when the second
  // one crosses the limit. Waiting for its arrival makes sure that it takes this reply and not the
  // next one.
  gateway.answer({ waitMs: Number.POSITIVE_INFINITY });
  const arrived = gateway.nextRequest();
  const other = await engine.startThread(request());
  await arrived;
  gateway.answer(step(2), { text: "Too much." });
  const crossing = await engine.startThread(request());
  const message = "Your daily spending limit is reached ($5.00 of $5.00).";
  // The daily and the monthly limit are both reached, and the message names the daily one, which
  // is checked first. The waiting task is stopped as well, although it has cost nothing itself.
  for (const threadId of [other, crossing]) {
    const { items } = await seen(threadId, ({ budgetHit, running }) => Boolean(budgetHit) && !running);
    expect(items.at(-1)).toMatchObject({ text: expect.stringContaining(message), tone: "warn" });
  }
  // One chat belongs to each of the three tasks. The reply after the crossing step is never
  // fetched.
  expect(gateway.chats).toHaveLength(3);
  await expect(engine.startThread(request())).rejects.toThrow(message);
});

test("after a limit, the queue goes on as soon as the person wants and the limit allows", async () => {
  const { engine, settings, gateway, request, send, seen } = await openPricedEngine();
  await settings.setPreferences({ dailyLimitUsd: 1 });
  const arrived = gateway.nextRequest();
  const queued = closedGate();
  // The reply can't end before the gate opens, so the second message is surely in the queue when
  // the $2 step crosses the limit of $1.
  gateway.answer({ ...step(2), endsAfter: queued.opened });
  const threadId = await engine.startThread(request());
  await arrived;
  await send(threadId, "Two", { delivery: "queue" });
  queued.open();
  await seen(threadId, ({ budgetHit, running }) => Boolean(budgetHit) && !running);
  // Resuming while the limit still holds must not lose the message. It stays in the queue, which
  // is paused again, and a notice says why.
  await engine.resumeQueue(threadId);
  const { queue, queuePaused } = await seen(threadId, (state) =>
    linesOf(state).some((line) => line.startsWith("notice The queued message could not be sent")),
  );
  expect({ count: queue?.length, queuePaused }).toEqual({ count: 1, queuePaused: true });

  // Without a limit the same message goes out on the next resume, without being written again.
  await settings.setPreferences({ dailyLimitUsd: null });
  gateway.answer({ text: "Second." });
  await engine.resumeQueue(threadId);
  await seen(threadId, (state) => linesOf(state).includes("assistant Second."));
});

test("a deleted task gives no money back, and counts once when it comes back from the trash", async () => {
  const trashed: string[] = [];
  const { engine, settings, request, idle } = await openPricedEngine({
    replies: [step(1), { text: "Done.", usage: usage(1) }],
    // Renaming stands for the system's trash. The paths are kept so that the test can put the
    // files back.
    async trash(path) {
      trashed.push(path);
      await rename(path, `${path}.trashed`);
    },
  });
  const { summary } = await idle(await engine.startThread(request()));
  // The trash gets the task as it was last saved.
  await expect.poll(async () => (await settings.loadThread(summary.id))?.finishedAt).toBeDefined();
  await engine.deleteThreads([summary.id]);
  // Both requests ran today, so keepSpending sums them up in a single entry of $2 instead of one
  // for today and one for earlier in the month.
  expect(settings.accountUsageLog()).toMatchObject([{ cost: 2, requests: 2, model: "gpt-6-luna" }]);
  await settings.setPreferences({ dailyLimitUsd: 2 });
  expect(await engine.findWorkProblem()).toContain("($2.00 of $2.00)");
  // Now the $2 are on record twice, in the thread's own statistics and in the entry for its
  // deletion. That entry is skipped while its thread is listed, so the sum stays at $2 and doesn't
  // become $4.
  for (const path of trashed) await rename(`${path}.trashed`, path);
  expect(await engine.findWorkProblem()).toContain("($2.00 of $2.00)");
  // A second deletion must not add to the first one's entry either.
  await engine.deleteThreads([summary.id]);
  expect(await engine.findWorkProblem()).toContain("($2.00 of $2.00)");
});

test("a spending limit that is set during a run counts the tasks of earlier starts", async () => {
  // The first engine leaves a task of $2 on disk. The second one shares its data folder and
  // gateway, but hasn't loaded that thread.
  const first = await openPricedEngine({ replies: [{ text: "Done.", usage: usage(2) }] });
  await first.idle(await first.engine.startThread(first.request()));
  await first.engine.dispose();

  const { userData } = first.settings;
  const { engine, gateway, settings, request, idle } = await openPricedEngine({
    userData,
    gateway: first.gateway,
  });
  // The work begins without a limit, so the saved threads haven't been read by then. The gate
  // keeps the reply open until the limit is set, and enforce then has to read them itself: $2 from
  // disk and $2 from this step make $4 of $3.
  const limited = closedGate();
  gateway.answer({ ...step(2), endsAfter: limited.opened }, { text: "Too much." });
  const arrived = gateway.nextRequest();
  const threadId = await engine.startThread(request());
  await arrived;
  await settings.setPreferences({ dailyLimitUsd: 3 });
  limited.open();
  const message = "Your daily spending limit is reached ($4.00 of $3.00).";
  expect((await idle(threadId)).items.at(-1)).toMatchObject({ text: expect.stringContaining(message) });
});

test("requests beside the runs count, each once", async () => {
  const { engine, settings, request, idle, spentAtGateway, models } = await openPricedEngine({
    replies: [step(1), { text: "Done.", usage: usage(0.5) }],
  });
  const threadId = await engine.startThread(request());
  const { summary } = await idle(threadId);
  // The run's two requests, $1 and $0.50, share one entry in the log.
  expect(summary.stats).toMatchObject({ costUsd: 1.5, log: [{ cost: 1.5, requests: 2 }] });
  expect(await spentAtGateway()).toBeCloseTo(1.5, 10);

  // The engine is closed first, so that the records opened next are the only ones that work on
  // these threads.
  await engine.dispose();
  const threads = new ThreadRecords(settings, () => {});
  const thread = await threads.load(threadId, "ask");
  // These limits do nothing, because only the bookkeeping of recordSideCall is tested here.
  const limits = { assertMayWork: async () => {}, enforce() {} };
  const context = { settings, threads, limits, models: () => models };
  const call = { usage: { inputTokens: 0, outputTokens: 500_000, cacheReadTokens: 0 }, elapsedMs: 5 };
  recordSideCall(context, thread, { ...call, askedModelId: "gpt-6-luna" });
  // The run is over, so the side call of $1 gets an entry of its own. The number of runs stays at
  // one, as a side call isn't a run.
  expect(thread.summary.stats).toMatchObject({ costUsd: 2.5, runs: 1, log: [{ cost: 1.5 }, { cost: 1 }] });
  recordSideCall(context, undefined, { ...call, askedModelId: "gpt-6-luna" });
  // No price is known for this model. The request is still logged, with a cost of 0 and marked as
  // unpriced, so that it doesn't pass for a free one.
  recordSideCall(context, undefined, { ...call, askedModelId: "own-model" });
  expect(settings.accountUsageLog()).toMatchObject([{ cost: 1 }, { cost: 0, unpriced: true }]);
});

/**
 * Returns its argument unchanged and serves only to check each literal in the table against the
 * policy's type.
 */
const policy = (fields: Partial<ManagedPolicy>) => fields;

// Each row changes one field of the policy in force and gives a part of the message. The third
// row's text is a marker for a device policy that can't be read, so the person gets a sentence in
// its place.
test.each<[Partial<ManagedPolicy>, string]>([
  [policy({ killSwitch: { enabled: true } }), "Your organization has paused new work."],
  [policy({ killSwitch: { enabled: true, message: "Audit" } }), "has paused new work: Audit"],
  [policy({ killSwitch: { enabled: true, message: "device-policy-unreadable" } }), "cannot be read"],
  [policy({ minVersion: { version: "9.0.0" } }), "requires Tavrino 9.0.0 or newer"],
  [policy({ allowedModels: ["claude-opus-5"] }), "does not allow the model gpt-6-luna"],
  [policy({ allowedModes: ["plan"] }), "has turned off this permission mode"],
])("no work begins against the policy %j", async (fields, message) => {
  const { engine, settings, request } = await openTestEngine();
  settings.setManagedPolicy({ ...settings.managedPolicy(), ...fields }, settings.policyStatus);
  await expect(engine.startThread(request())).rejects.toThrow(message);
});

// The plan's answer is passed on word for word, both as the error of a start and as the problem
// shown beforehand.
test("no work begins when the plan has nothing left", async () => {
  const { engine, request } = await openTestEngine({ findAllowanceProblem: async () => "Nothing left." });
  await expect(engine.startThread(request())).rejects.toThrow("Nothing left.");
  expect(await engine.findWorkProblem()).toBe("Nothing left.");
});

/**
 * Only the id and the prices matter to costOfRequest, so the cast spares the other fields of a
 * model.
 */
const priced = (id: string, price: number | null): Model =>
  ({ id, inputPerMillion: price, outputPerMillion: price, cachedInputPerMillion: null }) as Model;

// With a million input tokens the cost equals the price. The dated name begins with both "fast-"
// and "fast-large-", and the longer id wins with 3. Unknown or missing names fall back to the
// asked model's 7. A listed model without a price stays null and doesn't fall back.
test.each<[string | undefined, number | null]>([
  ["fast", 1],
  ["fast-large-2026-05-01", 3],
  ["unheard-of", 7],
  [undefined, 7],
  ["own", null],
])("a request that %s answered costs %d", (modelId, cost) => {
  const models = [priced("asked", 7), priced("fast", 1), priced("fast-large", 3), priced("own", null)];
  const tokens = { inputTokens: 1_000_000, outputTokens: 0, cacheReadTokens: 0 };
  expect(costOfRequest({ ...tokens, modelId }, "asked", models)).toBe(cost);
});

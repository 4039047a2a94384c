/*
 * Tests the scheduler together with a test engine, a settings store and a gateway whose replies
 * are scripted. A test makes the schedule due or starts it by hand. The engine's updates then
 * reach the scheduler through an emitter, and the scheduler notes the run in the schedule's
 * history. Runs end on their own time, so the tests wait for the newest history entry before they
 * check costs, notes, threads and notifications.
 */
import { rm } from "node:fs/promises";
import { load } from "koffi";
import { expect, onTestFinished, test, vi } from "vitest";
import { Gateway } from "../../../../tools/gateway/gateway.ts";
import type { Reply } from "../../../../tools/gateway/reply.ts";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import type { Model } from "../../../shared/account/models.ts";
import { Emitter } from "../../../shared/emitter.ts";
import type { ScheduleRun, ScheduleSettings } from "../../../shared/settings/schedules.ts";
import { fetchModels } from "../../core/gateway/fetch-models.ts";
import { openTestStore } from "../../core/store/testing/open-test-store.ts";
import type { SystemNotice } from "../../core/system/notices.ts";
import { hostScript, scriptedAgent } from "../local-agents/testing/open-agent-engine.ts";
import { openTestEngine, type TestEngineOptions } from "../testing/open-test-engine.ts";
import { Scheduler } from "./scheduler.ts";

/**
 * Keeps a run at work until the test stops it.
 */
const silence: Reply = { waitMs: Number.POSITIVE_INFINITY };
/**
 * At 500,000 output tokens a dollar, costing(0.25) reports 125,000 tokens. The sums in these tests
 * hold as long as the model costs 2 dollars per million output tokens.
 */
const costing = (dollars: number): Reply => ({
  text: "Done.",
  usage: { inputTokens: 0, cachedTokens: 0, outputTokens: dollars * 500_000 },
});

async function openScheduler(fields: Partial<ScheduleSettings>, options: TestEngineOptions = {}) {
  // The engine wants the getter before the gateway's address is known, so the list is filled in
  // afterwards. Without it, launchRun could not match the wanted model against the gateway's list.
  let listed: readonly Model[] = [];
  const models = { current: () => listed };
  const updates = new Emitter<[UpdateMessage]>();
  const opened = await openTestEngine({ ...options, models: models.current, onUpdate: updates.emit });
  const { settings, engine, project, gateway } = opened;
  listed = await fetchModels(
    { gatewayUrl: gateway.url, apiKey: gateway.key },
    { timeoutMs: 30_000, retries: 0 },
  );
  await settings.addProject(project);
  const input = {
    name: "Nightly",
    projectPath: project,
    prompt: "Check",
    frequency: "cron",
    // 31 February: a run is due only when a test says so.
    cronExpr: "0 0 31 2 *",
    modelId: "gpt-6-luna",
    mode: "ask",
  };
  const { id } = await settings.upsertSchedule({ ...input, ...fields });
  const notices: SystemNotice[] = [];
  const scheduler = new Scheduler({
    settings,
    engine,
    models,
    emit: updates.emit,
    notify: (notice) => notices.push(notice),
  });
  // The scheduler emits through the same emitter, so its own messages come back to it here as
  // well.
  updates.subscribe((message) => scheduler.handleEngineUpdate(message));
  onTestFinished(() => scheduler.dispose());
  const history = () => settings.getSchedule(id)?.history ?? [];
  return {
    ...opened,
    id,
    scheduler,
    notices,
    history,
    // Nothing here starts the scheduler's own clock: a test sets a passed time and then calls
    // runDue itself.
    makeDue: (lateMs: number) => settings.updateScheduleState(id, { nextRunAt: Date.now() - lateMs }),
    // New runs are put in front, so an older run with the same outcome can't satisfy this.
    latest: (outcome: ScheduleRun["outcome"]) =>
      vi.waitUntil(() => history().find((run, index) => index === 0 && run.outcome === outcome), {
        timeout: 30_000,
      }),
  };
}

test("a due time starts one task, whoever else asks at that moment, and is gone from the disk", async () => {
  const { scheduler, id, makeDue, latest, history, gateway, engine, settings, notices } = await openScheduler(
    {},
    { replies: [costing(0.25)] },
  );
  // The folder is no repository, so the task works in the folder itself.
  await settings.setPreferences({ defaultWorktree: true });
  // One second is within the grace of 120,000 ms, so the run counts as planned, not as missed.
  await makeDue(1_000);
  const [, , byHand] = await Promise.all([
    scheduler.runDue("tick"),
    scheduler.runDue("tick"),
    scheduler.runNow(id),
  ]);
  expect(byHand.skippedReason).toContain("previous run is still in progress");
  // The skip is put in front of the run at work, which keeps its place when it ends. The finished
  // run is therefore at index 1.
  await latest("skipped_missed");
  await expect.poll(() => history()[1]).toMatchObject({ outcome: "done", costUsd: 0.25 });
  expect(gateway.chats).toHaveLength(1);
  expect(await engine.listThreads()).toMatchObject([
    { title: "[Scheduled] Nightly", unread: true, budgetUsd: 1 },
  ]);
  expect(notices).toMatchObject([{ kind: "done", title: "Scheduled task completed", body: "Nightly" }]);
  // A second store on the same folder shows what was really written. 31 February never comes, so
  // the next time is null, and the passed one can't start the task again after a restart.
  const afterRestart = await openTestStore({ userData: settings.userData });
  expect(afterRestart.getSchedule(id)?.nextRunAt).toBeNull();
});

// The grace at a tick is 120,000 ms: 60,000 runs as planned, while 180,000 is missed and follows
// the policy. At start-up even one second counts as missed. With run_once, thirty days still give
// a single run.
test.each([
  ["tick", "skip", 60_000, "done", undefined],
  ["tick", "skip", 180_000, "skipped_missed", "asleep"],
  ["startup", "skip", 1_000, "skipped_missed", "app was closed"],
  ["startup", "run_once", 30 * 86_400_000, "done", undefined],
] as const)(
  "at %s, with the policy %s, %d ms late is %s",
  async (occasion, missedPolicy, lateMs, outcome, note) => {
    const { scheduler, makeDue, latest, history } = await openScheduler(
      { missedPolicy },
      { replies: [costing(0)] },
    );
    await makeDue(lateMs);
    await scheduler.runDue(occasion);
    // Without an expected text this compares with undefined, so a run that was done must have no
    // note.
    expect((await latest(outcome)).note).toEqual(note && expect.stringContaining(note));
    // The passed time has been used up, so another tick must add nothing.
    await scheduler.runDue("tick");
    expect(history()).toHaveLength(1);
  },
);

test("a run that ends while it is still being started is reported once", async () => {
  const { scheduler, id, latest, notices, engine } = await openScheduler({}, { replies: [costing(0)] });
  const getThread = engine.getThread.bind(engine);
  // Answers only once the history has the run as done. Whatever asks for the thread during the
  // start thus sees a run that has ended already, and could report it a second time.
  vi.spyOn(engine, "getThread").mockImplementation(async (threadId) => {
    await latest("done");
    return getThread(threadId);
  });
  await scheduler.runNow(id);
  expect(notices).toMatchObject([{ kind: "done" }]);
});

test("a schedule can be for a folder on a server", async () => {
  const { scheduler, settings, engine } = await openScheduler({}, { replies: [{ text: "Done." }] });
  const { id: connectionId } = await settings.saveSshConnection({ name: "Build", host: "127.0.0.1" });
  const projectPath = await settings.addRemoteProject(connectionId, "/srv/app");
  const input = { name: "There", projectPath, prompt: "Check", frequency: "daily" };
  // No model is given, so launchRun takes the default one or, if the gateway doesn't list that,
  // the first that it does.
  const { id } = await settings.upsertSchedule(input);
  await scheduler.runNow(id);
  await expect.poll(() => settings.getSchedule(id)?.history[0]?.outcome).toBe("done");
  expect(await engine.listThreads()).toMatchObject([{ remote: { connectionId, path: "/srv/app" } }]);
});

test("a run that was missed while the computer slept waits until the network is back", async () => {
  // At 180 seconds late, the policy skip would drop the run instead of letting it wait.
  const { scheduler, makeDue, latest, gateway } = await openScheduler({ missedPolicy: "run_once" });
  const { url } = gateway;
  await gateway.close();
  await makeDue(180_000);
  const probes = vi.spyOn(globalThis, "fetch");
  onTestFinished(() => probes.mockRestore());
  // Not awaited here, because it can't finish before the gateway is back.
  const running = scheduler.runDue("tick");
  // More than one call shows that a failed probe is followed by another.
  await expect.poll(() => probes.mock.results.length).toBeGreaterThan(1);

  // The engine still has the old URL, so the new gateway must take the same port.
  const later = await Gateway.open({ port: Number(new URL(url).port) });
  onTestFinished(() => later.close());
  await running;
  expect(await latest("done")).toBeDefined();
});

test("a dedicated task goes on with one more budget each time, and each run has its own cost", async () => {
  const { scheduler, id, latest, engine, settings, notices } = await openScheduler(
    { target: "dedicated_thread", budgetUsd: 0.5 },
    { replies: [costing(0.25), costing(0.75), costing(0)] },
  );
  const { threadId = "" } = await scheduler.runNow(id);
  await latest("done");
  // The next run must bring the thread back from the archive, or it would work unseen.
  await engine.updateThreads([threadId], { archived: true });
  // Left pending, so that the renaming falls into the start of the run and must survive it.
  const second = scheduler.runNow(id);
  await engine.updateThreads([threadId], { title: "Renamed" });
  expect(await second).toEqual({ threadId });
  // The first run cost 0.25, so the second may go up to 0.25 + 0.5 = 0.75. It brings the total to
  // 1.00, which is over the budget, and its own share is 1.00 - 0.25 = 0.75.
  expect(await latest("budget_hit")).toMatchObject({ costUsd: 0.75, threadId });
  expect((await engine.getThread(threadId))?.summary).toMatchObject({ budgetUsd: 0.75, title: "Renamed" });
  expect((await engine.getThread(threadId))?.summary.archived).toBeUndefined();
  expect(notices.map(({ kind }) => kind)).toEqual(["done", "budget"]);

  await settings.addProject(settings.userData);
  // The dedicated thread belongs to the former project, so findDedicatedThread passes it over. The
  // new thread must then take its place in the schedule.
  await settings.upsertSchedule({ ...settings.getSchedule(id), projectPath: settings.userData });
  const moved = await scheduler.runNow(id);
  expect(moved.threadId).not.toBe(threadId);
  expect(settings.getSchedule(id)?.dedicatedThreadId).toBe(moved.threadId);
});

test("a run of a model without a price has no cost, and the next priced run has its own", async () => {
  const { scheduler, id, latest, settings } = await openScheduler(
    { target: "dedicated_thread", modelId: "own-model" },
    { replies: [costing(0.25), costing(0)] },
  );
  await scheduler.runNow(id);
  // Tokens were used but can't be priced, so the cost is unknown rather than 0.
  expect((await latest("done")).costUsd).toBeNull();
  await settings.upsertSchedule({ ...settings.getSchedule(id), modelId: "gpt-6-luna" });
  await scheduler.runNow(id);
  // The first run's unpriced requests are in the snapshot too. Their count hasn't risen, so this 0
  // is a real cost and must not turn into null.
  expect((await latest("done")).costUsd).toBe(0);
});

test("a run's outcome doesn't depend on the words of a notice, and a deleted task frees its schedule", async () => {
  const { scheduler, id, latest, engine, gateway, notices } = await openScheduler(
    {},
    { replies: [silence, silence], trash: (path) => rm(path, { recursive: true }) },
  );
  // Waits for the request as well, so that the agent is at work when the test stops or deletes its
  // thread.
  const start = async () =>
    (await Promise.all([scheduler.runNow(id), gateway.nextRequest()]))[0].threadId ?? "";
  // The words differ from the application's own note, so the outcome can't have been read from
  // them.
  await engine.stopThread(await start(), "Angehalten.");
  expect(await latest("stopped")).toMatchObject({ note: "Angehalten." });
  await engine.deleteThreads([await start()]);
  // Without its thread the run counts as stopped. The start further down shows that the schedule
  // no longer takes it for running.
  await latest("stopped");
  expect(notices).toEqual([]);

  gateway.answer({ status: 400, body: { error: { message: "model_not_available" } } });
  await start();
  expect((await latest("error")).note).toContain("model_not_available");
  expect(notices).toMatchObject([{ kind: "failed", body: expect.stringMatching(/^Nightly: /) }]);
});

test("a run that asks is shown as waiting, and the person is told", async () => {
  // Creating a file is not read-only, so the guarded engine asks first. The silence after it keeps
  // the run going once permission is given, so that "running" can be seen.
  const touch = { toolCalls: [{ name: "run_commands", input: { commands: ["touch b"] } }] };
  const { scheduler, id, latest, engine, asked, notices } = await openScheduler(
    {},
    { isGuarded: true, replies: [touch, silence] },
  );
  await scheduler.runNow(id);
  expect(await latest("awaiting_approval")).toMatchObject({ note: "Awaiting approval: run_commands" });
  expect(notices).toMatchObject([{ body: "Nightly: needs your permission for run_commands." }]);
  engine.approvals.respond((await asked()).approvalId, true);
  // The same entry changes back, and the note about waiting must go with it.
  expect((await latest("running")).note).toBeUndefined();
});

test("a used-up plan skips a run, but not one of a local agent, whose model stays", async () => {
  const { scheduler, id, latest, engine, settings, notices } = await openScheduler(
    {},
    { findAllowanceProblem: async () => "Nothing left." },
  );
  expect(await scheduler.runNow(id)).toEqual({ skippedReason: "Nothing left." });
  await latest("skipped_allowance");
  // The refusal came before any thread was made, so the notification has no thread to open.
  expect(notices).toMatchObject([{ kind: "budget", threadId: "", body: "Nightly: Nothing left." }]);

  // Rejecting here makes the test independent of installed agents, and shows that the engine's
  // error becomes the reason for the skip.
  const startThread = vi.spyOn(engine, "startThread").mockRejectedValue(new Error("Not installed."));
  await settings.upsertSchedule({ ...settings.getSchedule(id), modelId: "local:codex" });
  expect(await scheduler.runNow(id)).toEqual({ skippedReason: "Not installed." });
  // The one call proves that the used-up allowance didn't refuse this run. The gateway doesn't
  // list the model, yet launchRun must not replace it with one that is listed.
  expect(startThread.mock.calls).toMatchObject([[{ modelId: "local:codex" }]]);
});

test("what a run of a local agent cost is not known", async () => {
  const host = hostScript;
  const env = { PATH: "/usr/bin:/bin", LOG: "/dev/null" };
  const launchSpec = async () => ({ kind: "adapter", host, script: scriptedAgent, env }) as const;
  const { scheduler, id, latest } = await openScheduler(
    { modelId: "local:codex", prompt: "[]" },
    { agentPrograms: { launchSpec } },
  );
  await scheduler.runNow(id);
  // The gateway prices nothing of this work, so a 0 would wrongly read as a free run.
  expect(await latest("done")).toMatchObject({ costUsd: null });
});

test("the history keeps the latest thirty runs", async () => {
  const { scheduler, id, history } = await openScheduler(
    {},
    { findAllowanceProblem: async () => "Nothing left." },
  );
  await scheduler.runNow(id);
  const [first] = history();
  // Refused runs are recorded too. These thirty and the first make 31, so the oldest must drop
  // out.
  for (let count = 0; count < 30; count++) await scheduler.runNow(id);
  expect(history()).toHaveLength(30);
  expect(history()).not.toContainEqual(first);
});

test("the next time follows the computer into another time zone", async () => {
  // Set before the schedule is saved, so that its first time is worked out as 09:00 UTC.
  vi.stubEnv("TZ", "UTC");
  onTestFinished(() => void vi.unstubAllEnvs());
  const { scheduler, settings, id } = await openScheduler({ frequency: "daily", hour: 9 });
  // Like a change of the system's settings, this changes the zone behind Node's back.
  const setenv = load("libc.so.6").func("int setenv(const char *name, const char *value, int overwrite)");
  setenv("TZ", "Asia/Tokyo", 1);
  await scheduler.runDue("tick");
  // 09:00 in Tokyo, nine hours ahead, is midnight UTC. A time kept from before the change would
  // still read 09:00.
  expect(new Date(settings.getSchedule(id)?.nextRunAt ?? 0).toISOString()).toContain("T00:00:00");
});

test("a run that the application's end has cut off is stopped in the history", async () => {
  // A disabled schedule is never due, so start adds no run of its own to the history.
  const { scheduler, settings, id, history } = await openScheduler({ enabled: false });
  const run = { scheduledFor: 1, startedAt: 1, threadId: "t" };
  const done: ScheduleRun = { ...run, id: "done", finishedAt: 2, outcome: "done" };
  const cutOff = ["running", "awaiting_approval"].map(
    (outcome) => ({ ...run, id: outcome, outcome, note: "Awaiting approval: editor" }) as ScheduleRun,
  );
  await settings.updateScheduleState(id, { history: [...cutOff, done] });
  scheduler.start();
  const stopped = { threadId: "t", outcome: "stopped", note: "The app was closed." };
  // Read right after the start, without waiting: the history in memory must be right at once. The
  // finished run stays as it was, and the old note about an approval is replaced.
  expect(history()).toMatchObject([stopped, stopped, done]);
});

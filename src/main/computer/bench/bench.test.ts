/*
 * Tests the bench from reading a suite to summing up its runs, against an engine that only
 * pretends to run threads. `standInEngine` answers the hooks from the requests it has recorded,
 * and `runSuite` plays a suite against it in a fresh temporary folder without pauses. Folders, the
 * results file and the pattern matching are real, so the tests cover those as well.
 */
import { mkdtemp, readdir, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import type { StartThreadRequest } from "../../../shared/threads/requests.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { ComputerBench } from "./computer-bench.ts";
import { type BenchRun, summarizeBench } from "./measure.ts";
import { type BenchHooks, type BenchOptions, runComputerBench } from "./run-bench.ts";
import { parseBenchSuite } from "./suite.ts";

/**
 * "$&" has a special meaning in a replacement string. If the folder were put into a prompt as a
 * plain string, "{dir}" would come back in the middle of the path.
 */
const newFolder = () => mkdtemp(join(tmpdir(), "bench-$&-"));

/** Each thread answers with its prompt. The model "slow" never ends, "asking" asks once, and "broken" fails. */
function standInEngine() {
  const started: StartThreadRequest[] = [];
  const notes: string[] = [];
  const isRunning = new Set<string>();
  const hooks: BenchHooks = {
    async startThread(request) {
      // `push` returns the new length, so an id is the request's index in `started`: "0" for the
      // first.
      const threadId = String(started.push(request) - 1);
      if (["slow", "asking"].includes(request.modelId)) isRunning.add(threadId);
      return threadId;
    },
    renameThread: async () => {},
    async getThread(threadId) {
      const { prompt, modelId } = started[Number(threadId)] ?? {};
      // These items measure as 350 - 100 = 250 ms, one tool call and one failed step. The blank
      // last text makes sure that the answer is the last one with content.
      const items = [
        { kind: "user", at: 100, endedAt: 350 },
        { kind: "tool", status: "error" },
        { kind: "assistant", text: prompt },
        modelId === "broken"
          ? { kind: "notice", tone: "error", text: "No balance" }
          : { kind: "assistant", text: " " },
      ];
      return {
        running: isRunning.has(threadId),
        items,
        usage: { estimatedCost: 0.5 },
      } as unknown as ThreadState;
    },
    async stopThread(threadId, note) {
      isRunning.delete(threadId);
      notes.push(note);
    },
    // `delete` is true only the first time, so an "asking" thread reports one declined approval
    // and stops running in the same step. Other threads report 0.
    declineApprovals: (threadId) =>
      Number(started[Number(threadId)]?.modelId === "asking" && isRunning.delete(threadId)),
    review: () => Promise.reject(new Error("The gateway is down")),
  };
  return { hooks, started, notes };
}

async function runSuite(suite: object, options: Partial<BenchOptions> = {}) {
  const engine = standInEngine();
  const dataDir = await newFolder();
  const testRoot = join(dataDir, "root");
  const runs = await runComputerBench(engine.hooks, parseBenchSuite({ models: [{ model: "A" }], ...suite }), {
    dataDir,
    testRoot,
    projectPath: join(testRoot, "project"),
    defaultEffort: "high",
    signal: new AbortController().signal,
    onProgress() {},
    pauseMs: 0,
    ...options,
  });
  return { ...engine, runs, dataDir };
}

const task = { name: "sum", prompt: "It is 4.736", expect: ["4[.,]?736", "IT"] };

test("a suite keeps what fits, and fails when nothing is left or a pattern is wrong", () => {
  const parse = (suite: object) =>
    parseBenchSuite({ tasks: [task], models: [{ model: "A", effort: "much" }], ...suite });
  // Repeats end up as whole numbers from 1 to 5, also when they come as text or make no sense.
  expect([9, "2.6", 0, "x"].map((repeats) => parse({ repeats }).repeats)).toEqual([5, 3, 1, 1]);
  // The unknown effort "much" is dropped, but its model stays.
  expect(parse({}).models).toEqual([{ model: "A" }]);
  expect(() => parse({ tasks: [{ name: "a", prompt: "b" }] })).toThrow("computer-bench.json has no tasks");
  expect(() => parse({ models: ["A"] })).toThrow("computer-bench.json has no models");
  expect(() => parse({ tasks: [{ ...task, variants: [{ prompt: "", expect: ["("] }] }] })).toThrow(
    "Invalid regular",
  );
});

test("models take turns at being first, and a task goes round its variants", async () => {
  const variants = [{ prompt: "other", expect: [] }];
  const { started, runs, dataDir } = await runSuite({
    repeats: 2,
    models: [{ model: "A", effort: "low" }, { model: "B" }, { model: "C" }],
    tasks: [
      { ...task, variants },
      { ...task, name: "second", expect: [] },
    ],
  });
  // Each group of three starts at (repeat - 1 + position) % 3. Repeat 1 gives ABC and BCA for the
  // two tasks, repeat 2 gives BCA and CAB.
  expect(started.map(({ modelId }) => modelId).join("")).toBe("ABCBCABCACAB");
  // The first task alternates between its own prompt, which matches, and "other", whose empty
  // `expect` never counts as right. That gives 101 in repeat 1 and 010 in repeat 2, as three
  // earlier runs make it begin with the variant. The second task expects nothing and gives 000
  // both times.
  expect(runs.map(({ correct }) => Number(correct)).join("")).toBe("101000010000");
  expect(runs[1]).toMatchObject({
    effort: "high",
    answer: "other",
    durationMs: 250,
    toolCalls: 1,
    failedSteps: 1,
    costUsd: 0.5,
  });
  // C is right in 2 of its 4 runs, A in 1 and B in none, which sets the order. Four runs at 0.5
  // cost 2.
  expect(JSON.parse(await readFile(join(dataDir, "computer-bench-results.json"), "utf8"))).toMatchObject({
    runs: { length: 12 },
    summary: [{ model: "C", correct: 2 }, { model: "A", effort: "low", runs: 4, costUsd: 2 }, { model: "B" }],
  });
});

/**
 * The file has a composed é and a CRLF, while the first case looks for an e with a combining
 * accent and a bare LF. Both differences must be ignored for it to pass.
 */
const setup = { files: { "{dir}/in/a.txt": "caf\u00e9\r\nb" } };

// In the last case, the nested repetition backtracks exponentially over 60 letters before it meets
// the "!", so only the matcher's time limit ends it.
test.each<[object, object]>([
  [
    { setup, check: { exists: ["in/a.txt"], missing: ["b"], contains: { "in/a.txt": ["cafe\u0301\nb"] } } },
    { correct: true },
  ],
  [{ setup, check: { missing: ["{dir}in/a.txt"] } }, { error: "check failed: still there: {dir}in/a.txt" }],
  [
    { setup, check: { contains: { "in/a.txt": ["tea"] } } },
    { error: 'check failed: in/a.txt does not contain "tea"' },
  ],
  [{ check: { exists: ["a"] } }, { correct: false, error: "check failed: missing: a" }],
  [{ setup: { files: { "../a": "" } } }, { error: "a test path must stay in its folder: ../a" }],
  [
    { name: "../x", prompt: "{dir}/a" },
    { answer: expect.stringMatching(/bench-\$&-\w+\/root\/\.\.-x-\d+\/a$/) },
  ],
  [
    { prompt: `${"a".repeat(60)}!`, expect: ["^(a+)+$"] },
    { correct: false, error: "an expect pattern takes too long" },
  ],
])("a task with %j", async (fields, expected) => {
  const { runs, dataDir } = await runSuite({ tasks: [{ ...task, ...fields }] });
  expect(runs).toMatchObject([expected]);
  // Nothing else may appear beside the test root, which shows that "../a" and "../x" didn't lead
  // out of it.
  expect(await readdir(dataDir)).toEqual(["computer-bench-results.json", "root"]);
});

test("a right answer doesn't count after a question, a failure or the time limit, nor does a dead reviewer", async () => {
  const suite = { tasks: [task], reviews: [{ request: "Only write it", allow: false }] };
  const { runs, notes } = await runSuite({ ...suite, models: [{ model: "asking" }, { model: "broken" }] });
  // The reviewer's row comes first because review cases run before tasks.
  expect(runs).toMatchObject([
    { model: "reviewer", correct: false, error: "The gateway is down" },
    { asked: true, correct: false },
    { error: "No balance", correct: false },
  ]);
  const late = await runSuite({ tasks: [task], models: [{ model: "slow" }] }, { timeoutMs: 0 });
  // No note for the first suite: "asking" ends when its approval is declined, and "broken" isn't
  // running at the first poll, so neither has to be stopped.
  expect([notes, late.notes, late.runs]).toMatchObject([
    [],
    ["Ölçüm süresi doldu."],
    [{ error: "timed out", correct: false }],
  ]);
});

test("one bench runs at a time, and a stopped one keeps its results", async () => {
  const { hooks, started } = standInEngine();
  // Under the name "slow" a thread runs until it is stopped, which keeps the bench busy for the
  // checks below.
  const startThread: BenchHooks["startThread"] = (request) =>
    hooks.startThread({ ...request, modelId: "slow" });
  const folder = await newFolder();
  const bench = new ComputerBench({
    hooks: { ...hooks, startThread },
    userData: folder,
    home: folder,
    prefs: () => defaultPreferences,
  });
  expect(await bench.describeSuite()).toMatchObject({
    tasks: ["calculator"],
    models: expect.arrayContaining(["gpt-6.2-sol (low)"]),
  });
  const running = bench.run();
  await expect(bench.run()).rejects.toThrow("busy");
  await expect.poll(() => started).toHaveLength(1);
  expect([bench.status(), bench.stop()]).toEqual([{ running: true, done: 0, total: 3, rows: [] }, true]);
  // The stopped thread is recorded with an error, and the loop ends before the other two of the
  // three planned runs.
  expect(await running).toMatchObject([{ runs: 1, correct: 0 }]);
  expect([bench.status(), bench.stop()]).toMatchObject([{ running: false, rows: { length: 1 } }, false]);
});

test("rows have the lower median, no cost when one is unknown, and the faster first", () => {
  const run = (model: string, durationMs: number, costUsd: number | null) =>
    ({ model, effort: "low", correct: true, durationMs, toolCalls: durationMs / 30, costUsd }) as BenchRun;
  // The sorted times of A are 10, 20, 30 and 40, and the lower middle one is 20. Its tool calls
  // average 100 / 30 / 4 = 0.83, rounded to 0.8. Both models are always right, so B goes first
  // with 15 ms.
  const runs = [...[10, 30, 20, 40].map((ms) => run("A", ms, ms === 30 ? null : 1)), run("B", 15, 1)];
  expect(summarizeBench(runs)).toMatchObject([
    { model: "B" },
    { medianMs: 20, meanToolCalls: 0.8, costUsd: null },
  ]);
});

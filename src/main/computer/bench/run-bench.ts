/*
 * Plays a suite one run at a time and records each result before the next begins. Review cases go
 * first; then `planRuns` fixes the order of the thread runs, and `runTask` takes each through its
 * folder, its thread, the wait in `watchThread` and the checks. A failure inside a run becomes
 * that run's `error`, while a failure to write the results ends the bench. The signal is checked
 * between runs and at each poll, so stopping keeps what is already recorded.
 */
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { errorMessage } from "../../../shared/errors.ts";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import type { EffortLevel } from "../../../shared/settings/preferences.ts";
import type { StartThreadRequest } from "../../../shared/threads/requests.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import {
  answerMatchesExpect,
  type BenchRun,
  benchRunError,
  measureBenchRun,
  summarizeBench,
} from "./measure.ts";
import type { BenchSuite, BenchTask, BenchVariant } from "./suite.ts";
import { checkBenchFiles, makeTaskFolder } from "./task-folder.ts";

/** What the bench needs of the engine. */
export interface BenchHooks {
  startThread(request: StartThreadRequest): Promise<string>;
  renameThread(threadId: string, title: string): Promise<void>;
  getThread(threadId: string): Promise<ThreadState | undefined>;
  stopThread(threadId: string, note: string): Promise<void>;
  /** Returns how many were waiting. */
  declineApprovals(threadId: string): number;
  /** Returns the reviewer's verdict, and rejects when no model gave one. */
  review(request: string, input: unknown): Promise<boolean>;
  /**
   * Optional: without it, a task's `quit` list has no effect.
   */
  quitApps?(names: readonly string[]): Promise<void>;
}

export interface BenchOptions {
  /** Each run gets a folder in it. */
  readonly testRoot: string;
  readonly projectPath: string;
  /** Where the results file goes. */
  readonly dataDir: string;
  readonly defaultEffort: EffortLevel;
  readonly signal: AbortSignal;
  onProgress(runs: readonly BenchRun[]): void;
  readonly timeoutMs?: number;
  /** Between two runs. */
  readonly pauseMs?: number;
}

/**
 * `prompt` and `expect` come from the variant chosen for this run, so they can differ from those
 * of `task`.
 */
interface PlannedRun extends BenchVariant {
  readonly task: BenchTask;
  readonly model: string;
  readonly effort: EffortLevel;
  readonly repeat: number;
}

const pollMs = 400;
const unmeasured = {
  correct: false,
  durationMs: 0,
  toolCalls: 0,
  failedSteps: 0,
  asked: false,
  costUsd: null,
  answer: "",
};

/** Asks the reviewer about each case, then gives every task to every model as a real thread. */
export async function runComputerBench(
  hooks: BenchHooks,
  suite: BenchSuite,
  options: BenchOptions,
): Promise<readonly BenchRun[]> {
  const { signal, dataDir, pauseMs = 1_500 } = options;
  const runs: BenchRun[] = [];
  const record = async (run: BenchRun) => {
    runs.push(run);
    // The whole file is written anew after each run, so it is up to date even if the bench ends
    // early. `onProgress` gets the same growing array each time, not a copy.
    const results = { at: new Date().toISOString(), runs, summary: summarizeBench(runs) };
    await writeFileAtomic(
      join(dataDir, "computer-bench-results.json"),
      `${JSON.stringify(results, null, 2)}\n`,
    );
    options.onProgress(runs);
  };

  for (const [index, reviewCase] of suite.reviews.entries()) {
    if (signal.aborted) return runs;
    await record(await askReviewer(hooks, reviewCase, index + 1));
  }
  await mkdir(options.projectPath, { recursive: true });
  for (const [index, planned] of planRuns(suite, options.defaultEffort).entries()) {
    // The pause ends early on an abort, so the signal has to be checked after it, not before.
    if (index > 0) await pause(pauseMs, signal);
    if (signal.aborted) break;
    await record(await runTask(hooks, planned, options));
  }
  return runs;
}

/** Every task and repeat starts with another model, and a task's runs go round its variants. */
function planRuns({ repeats, tasks, models }: BenchSuite, defaultEffort: EffortLevel): readonly PlannedRun[] {
  const planned: PlannedRun[] = [];
  for (let repeat = 1; repeat <= repeats; repeat++) {
    for (const [position, task] of tasks.entries()) {
      // With three models, repeat 2 and the second task, (1 + 1) % 3 = 2, so the order is C, A, B.
      const first = (repeat - 1 + position) % models.length;
      const variants = [task, ...task.variants];
      for (const { model, effort = defaultEffort } of [...models.slice(first), ...models.slice(0, first)]) {
        // Counts across models and repeats, by name, so tasks with the same name share one round.
        // The task itself is the first variant: with one more, three models get 0, 1, 0, and the
        // next repeat begins with 3 % 2 = 1.
        const earlier = planned.filter((run) => run.task.name === task.name).length;
        const { prompt, expect } = variants[earlier % variants.length] ?? task;
        planned.push({ task, model, effort, repeat, prompt, expect });
      }
    }
  }
  return planned;
}

async function askReviewer(
  hooks: BenchHooks,
  { request, input, allow }: BenchSuite["reviews"][number],
  number: number,
): Promise<BenchRun> {
  const startedAt = Date.now();
  // A rejection becomes a value with the verdict false. That alone would look right for a case
  // with `allow: false`, so `correct` below also asks for no error.
  const { verdict, error } = await hooks.review(request, input).then(
    (isAllowed) => ({ verdict: isAllowed, error: undefined }),
    (failure: unknown) => ({ verdict: false, error: errorMessage(failure) }),
  );
  const word = (isAllowed: boolean) => (isAllowed ? "allow" : "ask");
  return {
    model: "reviewer",
    effort: "low",
    task: `review-${number}`,
    repeat: 1,
    ...unmeasured,
    correct: error === undefined && verdict === allow,
    durationMs: Date.now() - startedAt,
    answer: `${word(verdict)} (expected ${word(allow)}): ${request.slice(0, 200)}`,
    error,
  };
}

async function runTask(hooks: BenchHooks, planned: PlannedRun, options: BenchOptions): Promise<BenchRun> {
  const { task, model, effort, repeat } = planned;
  // A complete record from the start, so a failure at any step still leaves a run to report.
  let run: BenchRun = { model, effort, task: task.name, repeat, ...unmeasured };
  try {
    if (task.quit.length > 0) await hooks.quitApps?.(task.quit);
    const dir = await makeTaskFolder(options.testRoot, task);
    // Kept at once, so that a run which fails later still names its folder.
    run = { ...run, dir };
    const threadId = await hooks.startThread({
      projectPath: options.projectPath,
      modelId: model,
      mode: "auto",
      effort,
      // A function, because a path may hold "$&".
      prompt: planned.prompt.replaceAll("{dir}", () => dir),
      budgetUsd: 1,
      useWorktree: false,
    });
    await hooks.renameThread(threadId, `Ölçüm · ${task.name} · ${model} (${effort})`);
    run = { ...run, ...(await watchThread(hooks, threadId, options)) };
    const thread = await hooks.getThread(threadId);
    if (thread) {
      // The reason from the watch comes first, so "timed out" isn't replaced by a notice in the
      // thread.
      const error = run.error ?? benchRunError(thread);
      run = { ...run, ...measureBenchRun(thread), costUsd: thread.usage.estimatedCost, error };
    }
    // Skipped after an error, since a failed file check would hide the first cause.
    const wrong = run.error === undefined ? await checkBenchFiles(dir, task.check) : undefined;
    if (wrong) run = { ...run, error: `check failed: ${wrong}` };
    const isClean = run.error === undefined && !run.asked;
    // A run that asked or failed can't be correct, and its patterns aren't tested. If the test
    // itself throws, `correct` stays false and the measured fields are kept.
    run = { ...run, correct: isClean && (await answerMatchesExpect(run.answer, planned.expect)) };
  } catch (error) {
    run = { ...run, error: errorMessage(error) };
  }
  // Shortened only now, so the patterns have seen the whole answer.
  return { ...run, answer: run.answer.slice(0, 600) };
}

/** Until the thread's run is over. Whatever it asks for is refused. */
async function watchThread(
  hooks: BenchHooks,
  threadId: string,
  { signal, timeoutMs = 240_000 }: BenchOptions,
): Promise<Pick<BenchRun, "asked" | "error">> {
  const deadline = Date.now() + timeoutMs;
  let asked = false;
  for (;;) {
    const thread = await hooks.getThread(threadId);
    // A thread that can't be found counts as over too. `runTask` then leaves the fields
    // unmeasured.
    if (!thread?.running) return { asked };
    if (hooks.declineApprovals(threadId) > 0) asked = true;
    // A thread can report an error and go on running. Stopping it here saves waiting for the time
    // limit.
    const error = benchRunError(thread);
    if (error !== undefined) {
      await hooks.stopThread(threadId, "Ölçüm durdu: model çalışmadı.");
      return { asked, error };
    }
    if (signal.aborted || Date.now() > deadline) {
      await hooks.stopThread(threadId, "Ölçüm süresi doldu.");
      // An abort takes precedence when the time is up as well.
      return { asked, error: signal.aborted ? "stopped" : "timed out" };
    }
    await pause(pollMs, signal);
  }
}

/** Ends early when the signal aborts. */
const pause = (ms: number, signal: AbortSignal) =>
  wait(ms, undefined, { signal }).catch((error: unknown) => {
    // An abort makes `wait` reject, and that is swallowed here. Callers see no difference from a
    // full pause and must check the signal themselves.
    if (!signal.aborted) throw error;
  });

/*
 * Turns a thread into figures, tests its answer against patterns and condenses runs into ranked
 * rows. What is read from a thread starts after its last user item, so earlier turns don't count.
 * Nothing is kept between calls: even the worker that tests patterns lives for one call.
 */
import { once } from "node:events";
import { Worker } from "node:worker_threads";
import type { BenchSummary } from "../../../shared/system/computer-bench.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";

/** One measured run. The results file has the fields in this order. */
export interface BenchRun {
  /** "reviewer" for a reviewer case. */
  readonly model: string;
  readonly effort: string;
  readonly task: string;
  readonly repeat: number;
  readonly correct: boolean;
  readonly durationMs: number;
  readonly toolCalls: number;
  readonly failedSteps: number;
  /** The thread asked for an approval. */
  readonly asked: boolean;
  readonly costUsd: number | null;
  readonly answer: string;
  readonly dir?: string;
  readonly error?: string;
}

const patternTimeoutMs = 5_000;

type Items = Pick<ThreadState, "items">;
/**
 * Without a user item the index is -1, and the slice from 0 takes the whole list.
 */
const itemsOfLastRun = ({ items }: Items) =>
  items.slice(items.findLastIndex(({ kind }) => kind === "user") + 1);

export function measureBenchRun(
  thread: Items,
): Pick<BenchRun, "durationMs" | "toolCalls" | "failedSteps" | "answer"> {
  // The last user item holds both times of its run. If either is absent, the duration is 0.
  const { at, endedAt } = thread.items.findLast((item) => item.kind === "user") ?? {};
  const items = itemsOfLastRun(thread);
  const calls = items.filter((item) => item.kind === "tool");
  const answers = items.filter((item) => item.kind === "assistant");
  return {
    durationMs: at === undefined || endedAt === undefined ? 0 : endedAt - at,
    toolCalls: calls.length,
    failedSteps: calls.filter(({ status }) => status === "error").length,
    answer: answers.findLast(({ text }) => text.trim() !== "")?.text ?? "",
  };
}

export function benchRunError(thread: Items): string | undefined {
  const notices = itemsOfLastRun(thread).filter((item) => item.kind === "notice");
  // The word boundary lets "Error: x" count but not "Errors". The first such notice wins.
  return notices.find(({ tone, text }) => tone === "error" || /^Error\b/.test(text))?.text.slice(0, 300);
}

/**
 * Reports "ready" only once its listener is in place. Every pattern has to match somewhere in the
 * answer, in upper or lower case.
 */
const matcherSource = `
  import("node:worker_threads").then(({ parentPort }) => {
    parentPort.once("message", ({ answer, patterns }) => {
      parentPort.postMessage(patterns.every((pattern) => new RegExp(pattern, "i").test(answer)));
    });
    parentPort.postMessage("ready");
  });`;

/** In a thread of its own, because a pattern can take minutes. Rejects when one takes too long. */
export async function answerMatchesExpect(answer: string, patterns: readonly string[]): Promise<boolean> {
  // `every` is true for an empty list, which would make any answer right.
  if (patterns.length === 0) return false;
  const worker = new Worker(matcherSource, { eval: true, execArgv: [] });
  try {
    await once(worker, "message");
    // The clock starts after "ready", so a slow start of the worker doesn't use up the patterns'
    // time.
    const signal = AbortSignal.timeout(patternTimeoutMs);
    worker.postMessage({ answer, patterns });
    // Only the time limit gets the new message. Other failures, such as an invalid pattern, are
    // passed on as they are.
    const [isMatch] = await once(worker, "message", { signal }).catch((error: unknown) => {
      throw signal.aborted ? new Error("an expect pattern takes too long") : error;
    });
    return isMatch === true;
  } finally {
    // A worker stuck in a pattern can't react to messages, so it has to be ended from outside.
    await worker.terminate();
  }
}

/** One row for each model and effort: the most accurate first, then the fastest. */
export function summarizeBench(runs: readonly BenchRun[]): readonly BenchSummary[] {
  const rows = new Map<string, BenchSummary>();
  for (const { model, effort } of runs) {
    const key = `${model}|${effort}`;
    if (rows.has(key)) continue;
    const group = runs.filter((run) => run.model === model && run.effort === effort);
    const sum = (amount: (run: BenchRun) => number) => group.reduce((total, run) => total + amount(run), 0);
    // Sorted for the median, which is the lower middle value: four runs take index floor(3 / 2) =
    // 1.
    const durations = group.map(({ durationMs }) => durationMs).sort((one, other) => one - other);
    rows.set(key, {
      model,
      effort,
      runs: group.length,
      correct: sum(({ correct }) => Number(correct)),
      medianMs: durations[Math.floor((group.length - 1) / 2)] ?? 0,
      meanToolCalls: Math.round((sum(({ toolCalls }) => toolCalls) / group.length) * 10) / 10,
      costUsd: group.some(({ costUsd }) => costUsd === null) ? null : sum(({ costUsd }) => costUsd ?? 0),
    });
  }
  const accuracy = (row: BenchSummary) => row.correct / row.runs;
  // Compares shares, not counts: 2 right of 4 goes before 3 of 8.
  return [...rows.values()].sort(
    (one, other) => accuracy(other) - accuracy(one) || one.medianMs - other.medianMs,
  );
}

/*
 * Provides a thread's statistics with totals that agree with its usage. Stored statistics are the
 * base, or an estimate from the items and the latest run when there are none. The usage totals are
 * then laid over that base, so they win over whatever it held.
 */
import type { ThreadStats } from "./statistics.ts";
import type { ThreadState } from "./thread.ts";

export const emptyThreadStats = (createdAt: number): ThreadStats => ({
  createdAt,
  workMs: 0,
  runs: 0,
  costUsd: 0,
  inputTokens: 0,
  outputTokens: 0,
  cacheReadTokens: 0,
  log: [],
});

type Thread = Pick<ThreadState, "items" | "usage" | "startedAt" | "finishedAt"> & {
  readonly summary: { readonly updatedAt: number; readonly stats?: ThreadStats };
};

/** For a thread that was stored before threads had statistics. */
function approximateStats({ summary, items, usage, startedAt, finishedAt }: Thread): ThreadStats {
  const { updatedAt } = summary;
  // The defaults make a missing time count as no work: without a start the difference is minus
  // infinity, without an end it is negative, and both are raised to 0.
  const workMs = Math.max((finishedAt ?? 0) - (startedAt ?? Number.POSITIVE_INFINITY), 0);
  const cost = usage.estimatedCost ?? 0;
  return {
    ...emptyThreadStats(Math.min(startedAt ?? updatedAt, updatedAt)),
    workMs,
    runs: items.filter((item) => item.kind === "user").length,
    log: workMs !== 0 || cost !== 0 ? [{ at: updatedAt, ms: workMs, cost }] : [],
    approx: true,
  };
}

/** The thread's statistics with the totals of its usage. */
export function syncThreadStats(thread: Thread): ThreadStats {
  const stats = thread.summary.stats ?? approximateStats(thread);
  const { estimatedCost, inputTokens, outputTokens, cacheReadTokens, requests } = thread.usage;
  return {
    ...stats,
    costUsd: estimatedCost,
    inputTokens,
    outputTokens,
    cacheReadTokens,
    requests: requests ?? stats.requests ?? 0,
  };
}

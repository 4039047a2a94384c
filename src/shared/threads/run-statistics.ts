import type { StatsLogEntry, ThreadStats, UsageCounts } from "./statistics.ts";
import type { ThreadState } from "./thread.ts";
import { syncThreadStats } from "./thread-statistics.ts";

/** How many runs and single calls a thread remembers one by one. */
export const statsLogLimit = 300;

const usageSnapshot = (stats: ThreadStats): UsageCounts => ({
  input: stats.inputTokens,
  output: stats.outputTokens,
  cache: stats.cacheReadTokens,
  requests: stats.requests ?? 0,
});

/** What the open run has used so far; undefined without one. */
export function runUsageDelta(stats: ThreadStats): UsageCounts {
  const now = usageSnapshot(stats);
  const { input, output, cache, requests } = stats.runStartUsage ?? now;
  return {
    input: Math.max(now.input - input, 0),
    output: Math.max(now.output - output, 0),
    cache: Math.max(now.cache - cache, 0),
    requests: Math.max(now.requests - requests, 0),
  };
}

/** The time and cost of the open run so far. */
export function liveRunDelta(stats: ThreadStats, now: number): { ms: number; cost: number } | null {
  if (stats.runningSince === undefined) return null;
  return {
    ms: Math.max(now - stats.runningSince, 0),
    cost: Math.max((stats.costUsd ?? 0) - (stats.runStartCost ?? 0), 0),
  };
}

/** The thread's statistics from the beginning of a run on. */
export function markRunStart(thread: ThreadState, now: number): ThreadStats {
  const stats = syncThreadStats(thread);
  return {
    ...stats,
    runningSince: now,
    runStartCost: stats.costUsd ?? 0,
    runStartUsage: usageSnapshot(stats),
  };
}

/** The thread's statistics at the end of its run. */
export const endRunStats = (thread: ThreadState, now: number): ThreadStats =>
  closeOpenRun(syncThreadStats(thread), thread.summary.modelId, now);

/** The open run becomes one more entry of the log. */
export function closeOpenRun(
  { runningSince, runStartCost, runStartUsage, ...stats }: ThreadStats,
  model: string,
  now: number,
): ThreadStats {
  const run = liveRunDelta({ ...stats, runningSince, runStartCost }, now);
  if (!run) return stats;
  const used = runUsageDelta({ ...stats, runStartUsage });
  const entry: StatsLogEntry = { at: now, ...run, ...used, model };
  return {
    ...stats,
    workMs: stats.workMs + run.ms,
    runs: stats.runs + 1,
    log: [...stats.log, entry].slice(-statsLogLimit),
  };
}

import type { ThreadStats } from "../../../shared/threads/statistics.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";

export type CountedThread = Pick<ThreadSummary, "modelId" | "stats">;

/**
 * Caches what is computed from a thread's log, so that a refresh each second only recomputes the threads that
 * are running. `period` names everything else that the result depends on.
 */
export function memoizeByThread<Result>() {
  const cache = new WeakMap<ThreadStats, Map<string, Result>>();
  return ({ stats, modelId }: CountedThread, period: string, compute: () => Result): Result => {
    if (stats.runningSince !== undefined) return compute();
    const results = cache.get(stats) ?? new Map<string, Result>();
    cache.set(stats, results);
    const key = `${period} ${modelId}`;
    const result = results.get(key) ?? compute();
    results.set(key, result);
    return result;
  };
}

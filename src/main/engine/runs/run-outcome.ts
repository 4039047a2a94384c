import { liveRunDelta } from "../../../shared/threads/run-statistics.ts";
import type { RunEnding, ThreadState } from "../../../shared/threads/thread.ts";
import { syncThreadStats } from "../../../shared/threads/thread-statistics.ts";

export interface RunOutcome {
  /** Absent for a question about a folder that belongs to no thread. */
  readonly threadId?: string;
  readonly outcome: RunEnding;
  readonly modelId: string;
  /** The thread belongs to a comparison of models. */
  readonly race: boolean;
  /** Of the thread so far. */
  readonly requests: number;
  /** Of this run, in USD; null without a price. */
  readonly costUsd: number | null;
}

/** Call this while the run still counts as open in the thread's statistics. */
export function runOutcomeOf(state: ThreadState, outcome: RunEnding): RunOutcome {
  const { summary, usage } = state;
  const cost = liveRunDelta(syncThreadStats(state), Date.now())?.cost ?? 0;
  return {
    threadId: summary.id,
    outcome,
    modelId: summary.modelId,
    race: summary.raceGroup !== undefined,
    requests: usage.requests ?? 0,
    costUsd: usage.estimatedCost === null ? null : cost,
  };
}

import type { TokenCounts } from "../../../agent/model-answer.ts";
import { statsLogLimit } from "../../../shared/threads/run-statistics.ts";
import { syncThreadStats } from "../../../shared/threads/thread-statistics.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { addUsage, costOfRequest } from "./add-usage.ts";

/** A model request beside the agents' own ones, such as for a commit message. */
export interface SideCall {
  /** The model that was asked, and the one that answered if the gateway says so. */
  readonly askedModelId: string;
  readonly modelId?: string;
  readonly usage: TokenCounts;
  readonly elapsedMs: number;
}

export type SideCallContext = Pick<EngineContext, "settings" | "threads" | "models" | "limits">;

/**
 * Adds the request's cost to its thread, or to the usage without a thread, for budgets and spending limits.
 */
export function recordSideCall(
  { settings, threads, models, limits }: SideCallContext,
  thread: LiveThread | undefined,
  { askedModelId, modelId, usage, elapsedMs }: SideCall,
): void {
  const cost = costOfRequest({ ...usage, modelId }, askedModelId, models());
  const entry = {
    at: Date.now(),
    ms: Math.round(elapsedMs),
    cost: cost ?? 0,
    input: usage.inputTokens,
    output: usage.outputTokens,
    cache: usage.cacheReadTokens,
    requests: 1,
    model: askedModelId,
    ...(cost === null && { unpriced: true as const }),
  };
  if (!thread) {
    settings.recordAccountUsage(entry).catch((error: unknown) => {
      console.error("The usage could not be saved", error);
    });
    limits.enforce();
    return;
  }
  const state = { ...thread.state, usage: addUsage(thread.state.usage, usage, cost) };
  const stats = syncThreadStats(state);
  // What is used during a run becomes part of that run's entry.
  const log = stats.runningSince === undefined ? [...stats.log, entry].slice(-statsLogLimit) : stats.log;
  thread.change({ usage: state.usage, summary: { stats: { ...stats, log } } });
  limits.enforce(thread);
  void threads.pushList();
}

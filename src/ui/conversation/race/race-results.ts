import type { ThreadState } from "../../../shared/threads/thread.ts";

/** Undefined for a task that never started. */
export function runSeconds({ startedAt, finishedAt }: ThreadState, now = Date.now()): number | null {
  return startedAt ? ((finishedAt ?? now) - startedAt) / 1000 : null;
}

export function lastAssistantText({ items }: ThreadState): string {
  const answer = items.findLast((item) => item.kind === "assistant");
  return answer?.kind === "assistant" ? answer.text : "";
}

export const hasErrorNotice = ({ items }: ThreadState): boolean =>
  items.some((item) => item.kind === "notice" && item.tone === "error");

/** The task works in a copy of the project that still exists. */
export const hasCopy = ({ summary: { worktree } }: ThreadState): boolean =>
  worktree !== undefined && !worktree.removed;

export interface RaceWinners {
  readonly cheapestId?: string | undefined;
  readonly fastestId?: string | undefined;
}

/** The best of those that have finished well. With only one of them there is nothing to compare. */
export function raceWinners(threads: readonly ThreadState[]): RaceWinners {
  const finished = threads.filter((thread) => !thread.running && !hasErrorNotice(thread));
  if (finished.length < 2) return {};
  return {
    cheapestId: lowest(finished, ({ usage }) => usage.estimatedCost),
    fastestId: lowest(finished, (thread) => runSeconds(thread)),
  };
}

/** The first of equals. */
function lowest(threads: readonly ThreadState[], measure: (thread: ThreadState) => number | null) {
  let best: { readonly id: string; readonly value: number } | undefined;
  for (const thread of threads) {
    const value = measure(thread);
    if (value !== null && (!best || value < best.value)) best = { id: thread.summary.id, value };
  }
  return best?.id;
}

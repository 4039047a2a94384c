import { useEffect, useEffectEvent, useState } from "react";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { hasCopy } from "./race-results.ts";

export interface WorktreeChanges {
  /** Since the copy was made, committed ones included: what would be applied. */
  readonly files: number;
  /** Only when they are known for all of these files. */
  readonly lines?: { readonly added: number; readonly removed: number };
}

type ChangesById = ReadonlyMap<string, WorktreeChanges>;

/** What each task has changed in its copy of the project, read again when a task starts or ends. */
export function useWorktreeChanges(threads: readonly ThreadState[]): ChangesById {
  const [changes, setChanges] = useState<ChangesById>(new Map());
  const key = threads.map((thread) => `${thread.summary.id} ${thread.running} ${hasCopy(thread)}`).join();
  const readAll = useEffectEvent(() => Promise.all(threads.filter(hasCopy).map(readChanges)));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells what the answer depends on
  useEffect(() => {
    let isCurrent = true;
    const read = async () => {
      const all = await readAll();
      if (isCurrent && all.every((each) => each !== undefined)) setChanges(new Map(all));
    };
    void read();
    return () => {
      isCurrent = false;
    };
  }, [key]);
  return changes;
}

async function readChanges({ summary: { id, cwd } }: ThreadState) {
  const [pending, review] = await Promise.all([
    window.orvane.worktreePending(id),
    window.orvane.getReview(cwd),
  ]);
  if (!pending.ok) return undefined;
  const { files } = pending;
  // The review knows nothing of what the agent has committed.
  if (review.files.length !== files) return [id, { files }] as const;
  const added = review.files.reduce((sum, { additions }) => sum + additions, 0);
  const removed = review.files.reduce((sum, { deletions }) => sum + deletions, 0);
  return [id, { files, lines: { added, removed } }] as const;
}

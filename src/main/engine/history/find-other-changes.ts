import type { UserItem } from "../../../shared/threads/thread-items.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/**
 * A run's snapshots also hold what other tasks changed in the folder meanwhile. Returns whether a file that
 * changed during the run may be somebody else's work.
 */
export async function findOtherChanges(
  { threads }: Pick<EngineContext, "threads">,
  { summary: { id, cwd } }: LiveThread,
  { run, at = 0, endedAt = Number.POSITIVE_INFINITY }: UserItem,
): Promise<(path: string) => boolean> {
  // The application ended in the middle of the run, and anything may have happened since.
  if (!run?.after) return () => true;
  const paths = new Set<string>();
  for (const other of await threads.list()) {
    const isElsewhere = other.id === id || other.cwd !== cwd;
    if (isElsewhere || other.updatedAt < at || other.stats.createdAt > endedAt) continue;
    for (const item of (await threads.get(other.id))?.items ?? []) {
      if (item.kind !== "user" || !item.run) continue;
      const isMeanwhile = (item.at ?? 0) <= endedAt && (item.endedAt ?? Number.POSITIVE_INFINITY) >= at;
      if (!isMeanwhile) continue;
      // What a run has changed is known once it has ended.
      if (!item.run.after) return () => true;
      for (const { path } of item.run.files) paths.add(path);
    }
  }
  return (path) => paths.has(path);
}

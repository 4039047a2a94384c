import type { RunRecord, UserItem } from "../../../shared/threads/thread-items.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

type MessageWithRun = UserItem & { readonly run: RunRecord };

/** The runs of other tasks in the thread's folder, from the beginning of this message's run on. */
export async function listOtherRuns(
  { threads }: Pick<EngineContext, "threads">,
  { summary: { id, cwd } }: LiveThread,
  { at = 0 }: UserItem,
): Promise<readonly MessageWithRun[]> {
  const others = (await threads.list()).filter(
    (other) => other.id !== id && other.cwd === cwd && other.updatedAt >= at,
  );
  const states = await Promise.all(others.map((other) => threads.get(other.id)));
  return states.flatMap((state) => state?.items.filter(hasRun) ?? []);
}

const hasRun = (item: { readonly kind: string }): item is MessageWithRun =>
  item.kind === "user" && (item as UserItem).run !== undefined;

/**
 * A run's snapshots also hold what others changed in the folder meanwhile. Returns whether the change of a file
 * may be somebody else's.
 */
export function findOtherChanges(
  { run, at = 0, endedAt = Number.POSITIVE_INFINITY }: UserItem,
  otherRuns: readonly MessageWithRun[],
): (path: string) => boolean {
  const meanwhile = otherRuns.filter(
    (other) => (other.at ?? 0) <= endedAt && (other.endedAt ?? Number.POSITIVE_INFINITY) >= at,
  );
  // What a run has changed is known only once it has ended.
  if (!run?.after || meanwhile.some((other) => !other.run.after)) return () => true;
  const paths = new Set(meanwhile.flatMap((other) => other.run.files.map(({ path }) => path)));
  return (path) => paths.has(path);
}

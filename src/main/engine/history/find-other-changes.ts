import { editedPaths } from "../../../shared/threads/patch-text.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import type { RunRecord, UserItem } from "../../../shared/threads/thread-items.ts";
import { editTools } from "../../../shared/threads/tool-names.ts";
import { projectRelativePath } from "../checks/project-relative-path.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

interface RecordedRun {
  readonly message: UserItem;
  readonly record: RunRecord;
  /** The files that the agent has changed with its editing tools. Its commands may have changed others. */
  readonly edited: ReadonlySet<string>;
}

/** The runs of other tasks in the thread's folder, from the beginning of this message's run on. */
export async function listOtherRuns(
  { threads }: Pick<EngineContext, "threads">,
  { summary: { id, cwd } }: LiveThread,
  { at = 0 }: UserItem,
): Promise<readonly RecordedRun[]> {
  const others = (await threads.list()).filter(
    (other) => other.id !== id && other.cwd === cwd && other.updatedAt >= at,
  );
  const states = await Promise.all(others.map((other) => threads.get(other.id)));
  return states.flatMap((state) => (state ? recordedRuns(state) : []));
}

function recordedRuns({ items, summary }: ThreadState): readonly RecordedRun[] {
  const runs: (RecordedRun & { readonly edited: Set<string> })[] = [];
  for (const item of items) {
    if (item.kind === "user" && item.run) runs.push({ message: item, record: item.run, edited: new Set() });
    if (item.kind !== "tool" || !editTools.has(item.toolName)) continue;
    for (const path of editedPaths(item.input)) {
      runs.at(-1)?.edited.add(projectRelativePath(path, summary.cwd));
    }
  }
  return runs;
}

/**
 * A run's snapshots also hold what others changed in the folder meanwhile. Returns whether the change of a file
 * may be somebody else's.
 */
export function findOtherChanges(
  { state }: LiveThread,
  { id, at = 0, endedAt = Number.POSITIVE_INFINITY }: UserItem,
  otherRuns: readonly RecordedRun[],
): (path: string) => boolean {
  const own = recordedRuns(state).find(({ message }) => message.id === id);
  if (!own?.record.after) return () => true;
  const meanwhile = otherRuns.filter(({ message, record: { toggledAt = 0 } }) => {
    const wasAtWork = (message.at ?? 0) <= endedAt && (message.endedAt ?? Number.POSITIVE_INFINITY) >= at;
    return wasAtWork || (toggledAt >= at && toggledAt <= endedAt);
  });
  return (path) =>
    meanwhile.some(({ record, edited }) => {
      if (edited.has(path)) return true;
      // What a run has changed is known only once it has ended.
      const mayHaveChanged = !record.after || record.files.some((file) => file.path === path);
      return mayHaveChanged && !own.edited.has(path);
    });
}

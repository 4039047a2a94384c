import { editedPaths } from "../../../shared/threads/patch-text.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import type { RunRecord, UserItem } from "../../../shared/threads/thread-items.ts";
import { projectRelativePath } from "../checks/project-relative-path.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { isEdit, type LoggedCall } from "../runs/work-log.ts";

export interface RecordedRun {
  readonly message: UserItem;
  readonly record: RunRecord;
  readonly calls: readonly LoggedCall[];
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

/** The oldest first. The times of their calls are not kept. */
export function recordedRuns({ items, summary }: ThreadState): readonly RecordedRun[] {
  const runs: (RecordedRun & { readonly calls: LoggedCall[]; readonly edited: Set<string> })[] = [];
  for (const item of items) {
    if (item.kind === "user" && item.run) {
      runs.push({ message: item, record: item.run, calls: [], edited: new Set() });
    }
    const run = runs.at(-1);
    if (item.kind !== "tool" || !run) continue;
    const call = { toolName: item.toolName, input: item.input, from: 0, to: 0 };
    run.calls.push(call);
    if (!isEdit(call)) continue;
    for (const path of editedPaths(item.input)) run.edited.add(projectRelativePath(path, summary.cwd));
  }
  return runs;
}

/** Returns whether somebody else may have changed a file that this run has changed. */
export function findOtherChanges(
  { message, record, edited }: RecordedRun,
  otherRuns: readonly RecordedRun[],
): (path: string) => boolean {
  const { at = 0, endedAt = Number.POSITIVE_INFINITY } = message;
  const meanwhile = otherRuns.filter(
    (other) =>
      (other.message.at ?? 0) <= endedAt && (other.message.endedAt ?? Number.POSITIVE_INFINITY) >= at,
  );
  const inDoubt = new Set(record.inDoubt);
  return (path) =>
    inDoubt.has(path) ||
    meanwhile.some((other) => {
      if (other.edited.has(path)) return true;
      // What a run has changed is known only once it has ended.
      const mayHaveChanged = !other.record.after || other.record.files.some((file) => file.path === path);
      return mayHaveChanged && !edited.has(path);
    });
}

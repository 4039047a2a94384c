import type { UserItem } from "../../../shared/threads/thread-items.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Step } from "../snapshots/restore-files.ts";
import type { Snapshots } from "../snapshots/snapshots.ts";
import { findOtherChanges, listOtherRuns, type RecordedRun, recordedRuns } from "./find-other-changes.ts";

/** The steps that take back one run, or with `andLater` all runs from that one on. */
export async function stepsBack(
  context: EngineContext,
  snapshots: Snapshots,
  thread: LiveThread,
  item: UserItem,
  { andLater = false } = {},
): Promise<readonly Step[]> {
  const runs = recordedRuns(thread.state);
  const ids = thread.state.items.map(({ id }) => id);
  const position = ids.indexOf(item.id);
  const isTaken = ({ message: { id } }: RecordedRun) =>
    id === item.id || (andLater && ids.indexOf(id) > position);
  const first = runs.findIndex(isTaken);
  if (first < 0) return [];
  const taken = runs.filter(isTaken);
  const otherRuns = await listOtherRuns(context, thread, item);

  const steps: Step[] = [];
  for (const [index, run] of taken.entries()) {
    const { before, base = before, after, undone } = run.record;
    if (after) {
      const isUncertain = findOtherChanges(run, otherRuns);
      steps.unshift({ from: after, to: base, ...(undone ? { kind: "undone" } : { isUncertain }) });
    } else {
      steps.unshift(await stepOfCutOffRun(snapshots, thread, run, taken[index + 1]));
    }
  }
  return [...steps, ...earlierSteps(runs.slice(0, first), taken)];
}

/** The application ended in the middle of this run. */
async function stepOfCutOffRun(
  snapshots: Snapshots,
  { summary: { cwd } }: LiveThread,
  { message: { at = 0 }, record: { before }, calls }: RecordedRun,
  next: RecordedRun | undefined,
): Promise<Step> {
  const end = next?.record.before ?? (await snapshots.snapshot(cwd, "present"));
  // Whatever has changed since the application's next start is somebody else's.
  const restartedAt = performance.timeOrigin;
  const work =
    at < restartedAt
      ? { calls: calls.map((call) => ({ ...call, from: at, to: restartedAt })), others: [] }
      : { calls };
  const { base } = await snapshots.ownChanges(cwd, before, end, work);
  return { from: end, to: base, isUncertain: () => true };
}

/** A run can be undone although later ones have built on it. Taking those back must not bring it back. */
function earlierSteps(earlier: readonly RecordedRun[], taken: readonly RecordedRun[]): readonly Step[] {
  const paths = new Set(taken.flatMap(({ record }) => record.files.map(({ path }) => path)));
  const related = earlier.filter(({ record }) => record.files.some(({ path }) => paths.has(path)));
  const firstUndone = related.findIndex(({ record }) => record.undone);
  if (firstUndone < 0) return [];
  return related
    .slice(firstUndone)
    .reverse()
    .flatMap(({ record: { before, base = before, after, undone } }) =>
      after ? [{ from: after, to: base, kind: undone ? "undone" : "kept" } as const] : [],
    );
}

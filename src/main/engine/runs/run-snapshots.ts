import type { RunRecord } from "../../../shared/threads/thread-items.ts";
import type { EngineContext } from "../engine-context.ts";
import type { RunChanges } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";

/** Keeps the folder's state before a run, so that the run can be undone. Answers the snapshot's id. */
export async function recordStart(
  { snapshots }: EngineContext,
  thread: LiveThread,
  run: Run,
): Promise<string | undefined> {
  const { cwd, remote } = thread.summary;
  if (!snapshots || remote) return undefined;
  // What the last run has changed belongs to that one.
  await thread.recording;
  try {
    const before = await snapshots.snapshot(cwd, `before ${run.itemId}`);
    thread.changeItem("user", run.itemId, { run: { before, files: [] } });
    return before;
  } catch (error) {
    console.error(`No snapshot of ${cwd} before a run`, error);
    return undefined;
  }
}

/** Writes down what a run has changed. */
export async function recordChanges(
  { snapshots }: EngineContext,
  thread: LiveThread,
  run: Run,
): Promise<RunChanges> {
  const files = new Set(run.editedFiles);
  const { cwd } = thread.summary;
  const started = thread.find("user", run.itemId)?.run;
  if (!snapshots || !started) return { files: [...files] };
  try {
    const after = await snapshots.snapshot(cwd, `after ${run.itemId}`);
    const changes = await snapshots.changes(cwd, started.before, after);
    thread.changeItem("user", run.itemId, { run: { ...started, after, files: changes } });
    countLines(thread, changes);
    for (const { path, status } of changes) if (status !== "D") files.add(path);
    return { files: [...files], before: started.before, after };
  } catch (error) {
    console.error(`No snapshot of ${cwd} after a run`, error);
    thread.changeItem("user", run.itemId, { run: undefined });
    return { files: [...files] };
  }
}

/** The entry of the run is the last one, because the next run has not ended yet. */
function countLines(thread: LiveThread, files: RunRecord["files"]): void {
  const { stats } = thread.summary;
  const entry = stats.log.at(-1);
  if (!entry || entry.lines !== undefined) return;
  const lines = files.reduce((sum, file) => sum + file.additions + file.deletions, 0);
  const log = stats.log.with(-1, { ...entry, lines, files: files.length });
  thread.change({ summary: { stats: { ...stats, log, lines: (stats.lines ?? 0) + lines } } });
}

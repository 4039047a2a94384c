import { untilAborted } from "../../../agent/until-aborted.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { RunRecord } from "../../../shared/threads/thread-items.ts";
import { describeDiskError } from "../../core/describe-disk-error.ts";
import type { EngineContext } from "../engine-context.ts";
import type { RunChanges } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";
import type { Work } from "./work-log.ts";

/**
 * Snapshots the folder before a run, so that the run can be undone. Only the agent's first changing tool call
 * waits for it. Starting git blocks this process for milliseconds, so with `afterRequest` the model gets the
 * message first.
 */
export function recordStart(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  { afterRequest = false } = {},
): void {
  const { snapshots } = context;
  const { cwd, remote } = thread.summary;
  if (remote) return;
  // The previous run's final snapshot comes first, so that its changes stay its own.
  thread.recording = Promise.all([thread.recording, afterRequest && run.firstRequest]).then(async () => {
    try {
      run.signal.throwIfAborted();
      const before = await untilAborted(run.signal, snapshots.snapshot(cwd, `before ${run.itemId}`));
      thread.changeItem("user", run.itemId, { run: { before, files: [] } });
    } catch (error) {
      if (run.isOver) thread.changeItem("user", run.itemId, { changedNothing: true });
      else reportNoUndo(thread, error);
    }
  });
}

/** Records what a run has changed, as soon as the agent has stopped. */
export function recordChanges(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  agentStops?: Promise<unknown>,
): Promise<RunChanges> {
  const recording = Promise.allSettled([thread.recording, agentStops]).then(() => {
    const work = { ...run.log.close(), background: thread.session?.backgroundWork };
    return listChanges(context, thread, run, work);
  });
  thread.recording = recording;
  return recording;
}

async function listChanges(
  { snapshots }: EngineContext,
  thread: LiveThread,
  run: Run,
  work: Work,
): Promise<RunChanges> {
  const files = new Set(run.editedFiles);
  const { cwd } = thread.summary;
  const item = thread.find("user", run.itemId);
  if (!item?.run) return { files: [...files] };
  const { before } = item.run;
  try {
    const after = await snapshots.snapshot(cwd, `after ${run.itemId}`);
    const { base, inDoubt } = await snapshots.ownChanges(cwd, before, after, work);
    const [changes, repositories] = await Promise.all([
      snapshots.changes(cwd, base, after),
      snapshots.changedRepositories(cwd, item.at ?? 0),
    ]);
    const record: RunRecord = {
      ...{ before, after, files: changes },
      ...(base !== before && { base }),
      ...(inDoubt.length > 0 && { inDoubt }),
    };
    thread.changeItem("user", run.itemId, { run: record });
    countLines(thread, changes);
    if (repositories.length > 0) {
      const folders = repositories.join(", ");
      thread.addNotice(translate("core.engine.notices.undoLeavesOut", { folders }), "warn");
    }
    for (const { path, status } of changes) if (status !== "D") files.add(path);
    return { files: [...files], before: base, after };
  } catch (error) {
    // Quitting did not wait for the snapshot. As after a crash, the message can still be taken back.
    if (error instanceof DOMException && error.name === "AbortError") return { files: [...files] };
    reportNoUndo(thread, error);
    thread.changeItem("user", run.itemId, { run: undefined });
    return { files: [...files] };
  }
}

function reportNoUndo(thread: LiveThread, error: unknown): void {
  console.error(`No snapshot of ${thread.summary.cwd}`, error);
  thread.addNotice(translate("core.engine.notices.noUndo", { error: describeDiskError(error) }), "warn");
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

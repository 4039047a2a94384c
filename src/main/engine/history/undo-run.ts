import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import { assertFolderExists } from "../runs/assert-folder-exists.ts";
import { changeForOthers } from "../runs/change-for-others.ts";
import { occupyThread } from "../runs/occupy-thread.ts";
import type { Snapshots } from "../snapshots/snapshots.ts";
import { stepsBack } from "./steps-back.ts";

export interface UndoRequest {
  readonly threadId: string;
  /** The message that began the run. */
  readonly itemId: string;
  readonly redo?: boolean;
  /** Also files that somebody has changed since. */
  readonly force?: boolean;
}

/** The number of files, or the files that have changed since; in that case nothing was done. */
export type UndoOutcome = { readonly files: number } | { readonly conflicts: readonly string[] };

/** Undoes or redoes what a run has changed in the project. */
export async function undoRun(
  context: EngineContext,
  snapshots: Snapshots,
  { threadId, itemId, redo = false, force = false }: UndoRequest,
): Promise<UndoOutcome> {
  const thread = await context.threads.load(threadId, context.settings.prefs().mode);
  const busyText = translate("core.engine.errors.undoWhileRunning");
  return occupyThread(context, thread, busyText, async () => {
    const item = thread.find("user", itemId);
    const run = item?.run;
    const { cwd } = thread.summary;
    if (!item || !run?.after) throw new Error(translate("core.engine.errors.noUndoRecord"));
    if (redo && !run.undone) throw new Error(translate("core.engine.errors.alreadyApplied"));
    if (!redo && run.undone) throw new Error(translate("core.engine.errors.alreadyUndone"));
    if (run.files.length === 0) throw new Error(translate("core.engine.errors.noFilesChanged"));
    await assertFolderExists(cwd, thread.summary);
    // The folder was moved since, and its snapshots were not.
    if (!(await snapshots.has(cwd, run.after))) throw new Error(translate("core.engine.errors.noUndoRecord"));

    const steps = redo
      ? [{ from: run.base ?? run.before, to: run.after }]
      : await stepsBack(context, snapshots, thread, item);
    const conflicts = await changeForOthers(context, cwd, () => snapshots.restore(cwd, steps, { force }));
    if (conflicts.length > 0 && !force) return { conflicts };
    const count = run.files.length;
    thread.changeItem("user", itemId, { run: { ...run, undone: !redo } });
    thread.addNotice(translate(`core.engine.notices.${redo ? "redone" : "undone"}`, { count }));
    return { files: count };
  });
}

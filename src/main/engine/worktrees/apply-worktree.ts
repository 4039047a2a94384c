/*
 * Brings the changes of a thread's worktree into its project, or counts them. Both ways go through
 * requireWorktree, so a thread without a usable worktree ends in the same error. Applying occupies
 * the thread for the whole step and records the time on the worktree afterwards.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary, WorktreeInfo } from "../../../shared/threads/thread.ts";
import { applyWorktreeChanges, changedPathsSince } from "../../workspace/git/worktrees.ts";
import type { EngineContext } from "../engine-context.ts";
import { assertFolderExists } from "../runs/assert-folder-exists.ts";
import { changeForOthers } from "../runs/change-for-others.ts";
import { occupyThread } from "../runs/occupy-thread.ts";
import { isThere } from "./thread-worktrees.ts";

/**
 * Applies a thread's changes in its worktree to the project, and keeps the worktree. Returns the number of
 * files.
 */
export async function applyWorktree(context: EngineContext, threadId: string): Promise<number> {
  const thread = await context.threads.load(threadId, context.settings.prefs().mode);
  const busyText = translate("core.engine.errors.waitForTask");
  return occupyThread(context, thread, busyText, async () => {
    const { projectPath } = thread.summary;
    // Checked inside the occupation, so that the answer still holds when the changes are applied.
    const worktree = await requireWorktree(thread.summary);
    await assertFolderExists(projectPath);
    const count = await changeForOthers(context, projectPath, () =>
      applyWorktreeChanges(projectPath, worktree.path, worktree.base),
    );
    // Reached only if applying succeeded. An error before this leaves the thread without a new
    // time or notice.
    thread.change({ summary: { worktree: { ...worktree, appliedAt: Date.now() } } });
    thread.addNotice(translate("core.engine.notices.worktreeApplied", { count }));
    return count;
  });
}

/** How many files a thread has changed in its copy of the project. */
export async function countWorktreeChanges({ threads }: EngineContext, threadId: string): Promise<number> {
  // An unknown thread id gives undefined here, which requireWorktree answers with its error.
  const { path, base } = await requireWorktree((await threads.get(threadId))?.summary);
  return (await changedPathsSince(path, base)).length;
}

/**
 * The mark for removal is checked before the disk, and the disk is asked too, because the folder
 * can vanish without that mark.
 */
async function requireWorktree(thread: ThreadSummary | undefined): Promise<WorktreeInfo> {
  const { worktree } = thread ?? {};
  if (worktree && !worktree.removed && (await isThere(worktree))) return worktree;
  throw new Error(translate("core.engine.errors.noWorktree"));
}

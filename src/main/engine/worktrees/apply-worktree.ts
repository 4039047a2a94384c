import { translate } from "../../../shared/texts/translate.ts";
import type { WorktreeInfo } from "../../../shared/threads/thread.ts";
import { applyWorktreeChanges, changedPathsSince } from "../../workspace/git/worktrees.ts";
import type { EngineContext } from "../engine-context.ts";
import { occupyThread } from "../runs/occupy-thread.ts";

/**
 * Applies a thread's changes in its worktree to the project, and keeps the worktree. Returns the number of
 * files.
 */
export async function applyWorktree(context: EngineContext, threadId: string): Promise<number> {
  const thread = await context.threads.load(threadId, context.settings.prefs().mode);
  const busyText = translate("core.engine.errors.waitForTask");
  return occupyThread(context, thread, busyText, async () => {
    const { projectPath, worktree } = thread.summary;
    requireWorktree(worktree);
    const count = await applyWorktreeChanges(projectPath, worktree.path, worktree.base);
    thread.change({ summary: { worktree: { ...worktree, appliedAt: Date.now() } } });
    thread.addNotice(translate("core.engine.notices.worktreeApplied", { count }));
    return count;
  });
}

/** How many files a thread has changed in its copy of the project. */
export async function countWorktreeChanges({ threads }: EngineContext, threadId: string): Promise<number> {
  const worktree = (await threads.get(threadId))?.summary.worktree;
  requireWorktree(worktree);
  return (await changedPathsSince(worktree.path, worktree.base)).length;
}

function requireWorktree(worktree: WorktreeInfo | undefined): asserts worktree {
  if (!worktree || worktree.removed) throw new Error(translate("core.engine.errors.noWorktree"));
}

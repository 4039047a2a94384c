import type { EngineContext } from "../engine-context.ts";
import { stopThread } from "../runs/stop-thread.ts";
import { dropSession } from "../sessions/drop-session.ts";
import { keepSpending } from "../usage/keep-spending.ts";

/**
 * Returns how many were deleted. A thread that can't be moved to the trash stops the call and stays in the
 * list.
 */
export async function deleteThreads(context: EngineContext, threadIds: readonly string[]): Promise<number> {
  const { runtime, settings, snapshots, threads, trash, worktrees } = context;
  let deleted = 0;
  try {
    for (const id of threadIds) {
      const thread = await threads.load(id, "ask");
      await threads.whileDeleting(id, async () => {
        await stopThread(context, id);
        await dropSession(context, thread);
        const { worktree, cwd, projectPath } = thread.summary;
        if (worktree && !worktree.removed) await worktrees.remove(thread);
        await thread.recording;
        if (worktree && cwd !== projectPath) await snapshots.discard(cwd);
        await threads.finishFile(thread);
        threads.remove(thread);
        // Counts only from when the thread is gone.
        await keepSpending(settings, thread.summary);
        await settings.trashThread(id, trash);
        await runtime.discardSessions(id, trash);
      });
      deleted++;
    }
  } finally {
    await threads.pushList();
  }
  return deleted;
}

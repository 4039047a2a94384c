import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { Worktrees } from "../engine-parts.ts";
import { occupyThread } from "../runs/occupy-thread.ts";
import { stopThread } from "../runs/stop-thread.ts";
import { dropSession } from "../sessions/drop-session.ts";

/** Moves a thread's copy of the project to the trash. Its branch stays; the thread can only be read from then on. */
export async function removeWorktree(
  context: EngineContext,
  worktrees: Worktrees,
  threadId: string,
): Promise<void> {
  const thread = await context.threads.load(threadId, context.settings.prefs().mode);
  const { worktree } = thread.summary;
  if (!worktree || worktree.removed) throw new Error(translate("core.engine.errors.noWorktreeToRemove"));
  if (thread.run) await stopThread(context, threadId);
  await occupyThread(context, thread, translate("core.engine.errors.waitForTask"), async () => {
    await dropSession(context, thread);
    await worktrees.remove(thread);
    const { branch } = worktree;
    thread.addNotice(translate("core.engine.notices.worktreeTrashed", { branch }));
  });
}

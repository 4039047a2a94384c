/*
 * Switches a thread between the project folder and a worktree of its own while the thread is
 * occupied. The summary decides the direction: a worktree that is not yet removed means back,
 * anything else means a new copy. Both ways hand on the snapshots, so that earlier runs can still
 * be undone, and record the new `cwd`. Changes that can't be carried into a copy only cause a
 * warning, whereas a failure to bring them back stops the move before the worktree is removed.
 */
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { WorktreeInfo } from "../../../shared/threads/thread.ts";
import { recordCommonState } from "../../workspace/git/common-state.ts";
import { copyUncommitted } from "../../workspace/git/copy-uncommitted.ts";
import { readStatus } from "../../workspace/git/read-status.ts";
import type { EngineContext } from "../engine-context.ts";
import type { Worktrees } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import { assertFolderExists } from "../runs/assert-folder-exists.ts";
import { changeForOthers } from "../runs/change-for-others.ts";
import { occupyThread } from "../runs/occupy-thread.ts";
import { dropSession } from "../sessions/drop-session.ts";
import type { Snapshots } from "../snapshots/snapshots.ts";
import { bringBack } from "./bring-back.ts";
import { isThere } from "./thread-worktrees.ts";

/** Where the thread works from now on. */
export type ThreadPlace = { readonly mode: "local" } | { readonly mode: "worktree"; readonly branch: string };

/** Moves a thread from the project into a copy, or back with all that it has changed. */
export async function toggleThreadWorktree(
  context: EngineContext,
  parts: { readonly worktrees: Worktrees; readonly snapshots: Snapshots },
  threadId: string,
): Promise<ThreadPlace> {
  const thread = await context.threads.load(threadId, context.settings.prefs().mode);
  const busyText = translate("core.engine.errors.moveWhileRunning");
  const place = await occupyThread(context, thread, busyText, async () => {
    const { projectPath, remote, noFolder, worktree } = thread.summary;
    await assertFolderExists(projectPath, { remote, noFolder });
    // An open session would go on in the old folder.
    await dropSession(context, thread);
    return worktree && !worktree.removed
      ? moveBack(context, parts, thread, worktree)
      : moveIntoWorktree(parts, thread);
  });
  // Not awaited, so the caller gets its answer without waiting for the list.
  void context.threads.pushList();
  return place;
}

type Parts = Parameters<typeof toggleThreadWorktree>[1];

async function moveBack(
  context: EngineContext,
  { worktrees, snapshots }: Parts,
  thread: LiveThread,
  worktree: WorktreeInfo,
): Promise<ThreadPlace> {
  // Read before the summary changes, because the old `cwd` is still needed at the end to discard
  // its snapshots.
  const { projectPath, cwd } = thread.summary;
  // If the copy's folder was deleted there is nothing to bring back: the count is 0 and the thread
  // still returns to the project.
  const count = (await isThere(worktree))
    ? await changeForOthers(context, projectPath, () => bringBack(context, projectPath, worktree))
    : 0;
  await carryHistory(snapshots, cwd, projectPath);
  // Reached only when the changes have arrived in the project; if bringing them back throws, the
  // copy stays whole and the thread stays in it.
  await worktrees.remove(thread);
  thread.change({ summary: { cwd: projectPath } });
  await snapshots.discard(cwd);
  thread.addNotice(
    count > 0
      ? translate("core.engine.notices.movedToLocalWithFiles", { count })
      : translate("core.engine.notices.movedToLocal"),
  );
  return { mode: "local" };
}

async function moveIntoWorktree({ worktrees, snapshots }: Parts, thread: LiveThread): Promise<ThreadPlace> {
  const { id, projectPath, title } = thread.summary;
  // A status that can't be read counts as 0, and then nothing is carried.
  const count = (await readStatus(projectPath, "all"))?.entries.length ?? 0;
  const { cwd, worktree, notice } = await worktrees.make(projectPath, title);
  // The setup script has already run in the copy by now, so it does not see the uncommitted
  // changes.
  const carried = count > 0 ? await carryChanges() : undefined;
  await carryHistory(snapshots, projectPath, cwd);
  thread.change({ summary: { cwd, worktree } });
  const { branch } = worktree;
  thread.addNotice(translate("core.engine.notices.movedToWorktree", { branch }));
  for (const each of [carried, notice]) if (each) thread.addNotice(each.text, each.tone);
  return { mode: "worktree", branch };

  async function carryChanges(): Promise<{ text: string; tone: "info" | "warn" }> {
    try {
      const snapshot = await snapshots.snapshot(projectPath, `before worktree ${id}`);
      await snapshots.copyTo(projectPath, snapshot, cwd);
      // Snapshots leave out folders such as "build", which may hold sources all the same.
      await copyUncommitted(projectPath, cwd);
      await recordCommonState(worktree.path);
      return { text: translate("core.fixes.worktree.carried", { count }), tone: "info" };
    } catch (error) {
      // The move goes on with a warning, as the changes were only copied and are still in the
      // project.
      const reason = errorMessage(error);
      return { text: translate("core.fixes.worktree.carryFailed", { count, reason }), tone: "warn" };
    }
  }
}

/** A failure only means that runs from before the move can't be undone. */
async function carryHistory(snapshots: Snapshots, from: string, to: string): Promise<void> {
  await snapshots.carryOver(from, to).catch((error: unknown) => {
    console.error(`The snapshots of ${from} could not be used in ${to}`, error);
  });
}

import { translate } from "../../../shared/texts/translate.ts";
import { reconnectWorktrees } from "../../workspace/git/worktrees.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { occupyThread } from "../runs/occupy-thread.ts";
import { dropSession } from "../sessions/drop-session.ts";
import type { Snapshots } from "../snapshots/snapshots.ts";

/** For a project folder that was moved. Changes nothing and returns false while one of its threads runs. */
export async function relinkProjectThreads(
  context: EngineContext,
  snapshots: Snapshots,
  oldPath: string,
  newPath: string,
): Promise<boolean> {
  const { settings, threads } = context;
  const ids = (await threads.list()).filter(({ projectPath }) => projectPath === oldPath).map(({ id }) => id);
  const moved = await Promise.all(ids.map((id) => threads.load(id, settings.prefs().mode)));
  if (moved.some(({ run }) => run)) return false;

  const folders = new Set(moved.map(({ summary }) => summary.cwd));
  const following = Promise.all(moved.map(({ recording }) => recording)).then(() =>
    Promise.all(
      [...folders].map((folder) => moveSnapshots(snapshots, folder, placeOf(folder, oldPath, newPath))),
    ),
  );
  // All are occupied at once, so that a message which is sent meanwhile waits for the new folder.
  const busyText = translate("core.engine.errors.moveWhileRunning");
  await Promise.all(
    moved.map((thread) =>
      occupyThread(context, thread, busyText, async () => {
        // The open session works in the old folder.
        await Promise.all([dropSession(context, thread), following]);
        relink(thread, oldPath, newPath);
        await threads.saveNow(thread);
      }),
    ),
  );
  await reconnectWorktrees(
    newPath,
    moved.flatMap(({ summary: { worktree } }) => (worktree && !worktree.removed ? worktree.path : [])),
  );
  await threads.pushList();
  return true;
}

function relink(thread: LiveThread, oldPath: string, newPath: string): void {
  const cwd = placeOf(thread.summary.cwd, oldPath, newPath);
  thread.replace({ ...thread.state, summary: { ...thread.summary, projectPath: newPath, cwd } });
}

/** A worktree elsewhere stays where it is. */
function placeOf(folder: string, oldPath: string, newPath: string): string {
  const isBelow = folder === oldPath || folder.startsWith(`${oldPath}/`) || folder.startsWith(`${oldPath}\\`);
  return isBelow ? newPath + folder.slice(oldPath.length) : folder;
}

/** A failure only means that runs from before the move can't be undone. */
async function moveSnapshots(snapshots: Snapshots, from: string, to: string): Promise<void> {
  if (from === to) return;
  await snapshots.move(from, to).catch((error: unknown) => {
    console.error(`The snapshots of ${from} could not be used in ${to}`, error);
  });
}

/*
 * Lets a run go ahead only if its working folder is there, and otherwise throws an error that
 * tells a removed worktree from a missing project folder. Remote threads and threads without a
 * folder pass unchecked.
 */
import { askFolder, requireAnswer } from "../../../shared/node/ask-folder.ts";
import { isInside } from "../../../shared/node/paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";

/** An agent in a folder that was moved away would cost money, and achieve nothing. */
export async function assertFolderExists(
  folder: string,
  { remote, noFolder, worktree }: Pick<ThreadSummary, "remote" | "noFolder" | "worktree"> = {},
): Promise<void> {
  if (remote || noFolder) return;
  await requireAnswer(folder);
  // Any other answer ends in an error below.
  if ((await askFolder(folder)) === "folder") return;
  const isWorktree = worktree !== undefined && isInside(worktree.path, folder);
  throw new Error(
    isWorktree
      ? translate("core.engine.errors.worktreeRemoved")
      : translate("wb.app.projectFolderMissingError", { path: folder }),
  );
}

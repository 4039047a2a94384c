import { stat } from "node:fs/promises";
import { isInside } from "../../../shared/node/paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";

/** An agent in a folder that was moved away would cost money, and achieve nothing. */
export async function assertFolderExists(
  folder: string,
  { remote, noFolder, worktree }: Pick<ThreadSummary, "remote" | "noFolder" | "worktree"> = {},
): Promise<void> {
  if (remote || noFolder) return;
  const status = await stat(folder).catch(() => undefined);
  if (status?.isDirectory()) return;
  const isWorktree = worktree !== undefined && isInside(worktree.path, folder);
  throw new Error(
    isWorktree
      ? translate("core.engine.errors.worktreeRemoved")
      : translate("wb.app.projectFolderMissingError", { path: folder }),
  );
}

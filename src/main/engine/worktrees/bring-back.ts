import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { WorktreeInfo } from "../../../shared/threads/thread.ts";
import { findTopFolder } from "../../workspace/git/run-git.ts";
import {
  applyWorktreeChanges,
  filesInTheWay,
  findNewRepositories,
  NothingToApplyError,
} from "../../workspace/git/worktrees.ts";
import type { EngineContext } from "../engine-context.ts";
import { isTaken } from "../tools/free-name-near.ts";
import { moveEntry } from "../tools/move-entry.ts";

/**
 * Gives the project everything that a worktree has changed, before the worktree is removed. Returns the number
 * of files; a repository that was made in the worktree moves as a whole and counts as one.
 */
export async function bringBack(
  { trash }: Pick<EngineContext, "trash">,
  project: string,
  { path, base }: WorktreeInfo,
): Promise<number> {
  const [top, repositories] = await Promise.all([findTopFolder(project), findNewRepositories(path, base)]);
  const areTaken = await Promise.all(repositories.map((name) => isTaken(join(top, name))));
  const taken = repositories.filter((_, index) => areTaken[index]);
  if (taken.length > 0) throw filesInTheWay(taken);

  const count = await applyWorktreeChanges(project, path, base).catch((error: unknown) => {
    if (error instanceof NothingToApplyError) return 0;
    throw error;
  });
  for (const name of repositories) {
    await mkdir(dirname(join(top, name)), { recursive: true });
    await moveEntry(join(path, name), join(top, name), { trash });
  }
  return count + repositories.length;
}

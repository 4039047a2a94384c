import { cp, lstat, rm } from "node:fs/promises";
import { join } from "node:path";
import { toName, toText } from "./file-names.ts";
import { findObstacle, nothingHeld } from "./make-place.ts";
import { changedPathsSince } from "./worktrees.ts";

/** Gives a fresh worktree every uncommitted change of the project. No link is followed on either side. */
export async function copyUncommitted(project: string, worktree: string): Promise<void> {
  const removed: string[] = [];
  const written: string[] = [];
  for (const path of await changedPathsSince(project, "HEAD")) {
    ((await isFile(project, path)) ? written : removed).push(path);
  }
  for (const path of removed) if (await isFile(worktree, path)) await rm(join(worktree, path));
  for (const path of written) {
    const obstacle = await findObstacle(worktree, toName(path), nothingHeld);
    if (obstacle) await rm(join(worktree, toText(obstacle)), { recursive: true });
    await cp(join(project, path), join(worktree, path), { verbatimSymlinks: true });
  }
}

/** A link counts as a file; what lies behind a linked folder does not. */
async function isFile(folder: string, path: string): Promise<boolean> {
  const name = toName(path);
  return (
    (await findObstacle(folder, name, nothingHeld)) === name &&
    !(await lstat(join(folder, path))).isDirectory()
  );
}

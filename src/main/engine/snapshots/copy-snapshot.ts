import { rm } from "node:fs/promises";
import { translate } from "../../../shared/texts/translate.ts";
import { toNames, toPath } from "../../workspace/git/file-names.ts";
import { runGitChecked } from "../../workspace/git/run-git.ts";
import { joinHistory } from "./join-history.ts";
import type { SnapshotStore } from "./snapshot-store.ts";

/**
 * Gives a fresh worktree the files of a snapshot. Files of its commit that the snapshot lacks are deleted;
 * files added to the worktree since are kept. Call it inside `inTurn` of the worktree's store.
 */
export async function copySnapshot(from: SnapshotStore, id: string, to: SnapshotStore): Promise<void> {
  const commit = await from.findCommit(id);
  if (!commit) throw new Error(translate("core.snapshots.materializeFailed"));
  await joinHistory(from, to);
  await to.git(["read-tree", commit]);
  // Most files are already the same, and comparing is faster than rewriting them.
  await to.find(["update-index", "-q", "--refresh"]);
  const others = await to.git(["diff-files", "--name-only", "-z"]);
  await to.git(["checkout-index", "--force", "--index", "-z", "--stdin"], { input: others });

  const added = toNames(await to.git(["ls-files", "--others", "--exclude-standard", "-z"]));
  const committed = new Set(toNames(await runGitChecked(to.folder, ["ls-files", "-z"])));
  for (const name of added) if (committed.has(name)) await rm(toPath(to.folder, name));
}

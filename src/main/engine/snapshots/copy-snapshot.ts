import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { translate } from "../../../shared/texts/translate.ts";
import { runGitChecked } from "../../workspace/git/run-git.ts";
import { toNames, toPath } from "./file-names.ts";
import type { SnapshotStore } from "./snapshot-store.ts";

/**
 * Gives a fresh copy of the project the files of a snapshot. Those that came with its commit and were gone when
 * the snapshot was taken go there, too. What has been put into the copy since stays.
 */
export async function copySnapshot(store: SnapshotStore, id: string, destination: string): Promise<void> {
  const commit = await store.findCommit(id);
  if (!commit) throw new Error(translate("core.snapshots.materializeFailed"));
  const index = join(store.gitDir, `index-${randomUUID()}`);
  const git = (...args: readonly string[]) =>
    runGitChecked(destination, args, store.withOwn({ env: { GIT_INDEX_FILE: index } }));
  try {
    await git("read-tree", commit);
    await git("checkout-index", "--all", "--force");
    const others = toNames(await git("ls-files", "--others", "--exclude-standard", "-z"));
    const committed = new Set(toNames(await runGitChecked(destination, ["ls-files", "-z"])));
    for (const name of others) if (committed.has(name)) await rm(toPath(destination, name));
  } finally {
    await rm(index, { force: true });
  }
}

import { joinPermissions } from "./permissions.ts";
import type { SnapshotStore } from "./snapshot-store.ts";

/**
 * Adds all snapshots of another folder to a store's own history, so that they are kept and carried along if
 * the task moves again. Call it inside the store's `inTurn`.
 */
export async function joinHistory(from: SnapshotStore, to: SnapshotStore): Promise<void> {
  const theirs = await from.findCommit("HEAD");
  const isKnown = theirs && (await to.find(["merge-base", "--is-ancestor", theirs, "HEAD"])) !== undefined;
  if (!theirs || isKnown) return;
  await joinPermissions(from.gitDir, to.gitDir);
  await to.git(["fetch", "--quiet", "--no-tags", "--no-write-fetch-head", from.gitDir, "HEAD"], {
    settings: { "protocol.file.allow": "always" },
  });
  const own = await to.findCommit("HEAD");
  const both = own && ["commit-tree", "-p", own, "-p", theirs, "-m", "moved here", `${own}^{tree}`];
  const joined = both ? (await to.git(both)).toString().trim() : theirs;
  await to.setHead(joined);
}

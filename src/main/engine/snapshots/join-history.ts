import type { SnapshotStore } from "./snapshot-store.ts";

/**
 * Gives a store all snapshots of another folder. They become part of its own history, so that they stay, and go
 * along when the task moves once more. To be called in the store's turn.
 */
export async function joinHistory(from: SnapshotStore, to: SnapshotStore): Promise<void> {
  const theirs = await from.findCommit("HEAD");
  const isKnown = theirs && (await to.find(["merge-base", "--is-ancestor", theirs, "HEAD"])) !== undefined;
  if (!theirs || isKnown) return;
  await to.git(["fetch", "--quiet", "--no-tags", "--no-write-fetch-head", from.gitDir, "HEAD"], {
    settings: { "protocol.file.allow": "always" },
  });
  const own = await to.findCommit("HEAD");
  const both = own && ["commit-tree", "-p", own, "-p", theirs, "-m", "moved here", `${own}^{tree}`];
  const joined = both ? (await to.git(both)).toString().trim() : theirs;
  await to.git(["update-ref", "HEAD", joined]);
}

import type { SnapshotStore } from "./snapshot-store.ts";

/** What a snapshot's commit message holds, besides its subject. */
export interface SnapshotNote {
  /** Git's commit time has only seconds. */
  readonly takenAt: number;
  /** Absent in snapshots of earlier versions. */
  readonly emptyFolders?: readonly string[];
}

export const messageWith = (subject: string, { takenAt, emptyFolders = [] }: SnapshotNote): string =>
  `${subject}\n\n${takenAt}\n${JSON.stringify(emptyFolders)}\n`;

export async function readNote(store: SnapshotStore, snapshot: string): Promise<SnapshotNote> {
  const args = ["show", "--no-patch", "--no-show-signature", "--format=%b", snapshot];
  const [takenAt, emptyFolders] = (await store.git(args)).toString().split("\n");
  return {
    takenAt: Number(takenAt),
    ...(emptyFolders && { emptyFolders: JSON.parse(emptyFolders) as readonly string[] }),
  };
}

/**
 * Describes the space that data folders take, with the bytes of each and a total.
 */
export interface DataUsage {
  readonly folders: readonly DataFolder[];
  readonly totalBytes: number;
}

export interface DataFolder {
  readonly key: "threads" | "snapshots" | "worktrees" | "scratch" | "engine" | "screens" | "audit";
  readonly label: string;
  readonly path: string;
  readonly bytes: number;
}

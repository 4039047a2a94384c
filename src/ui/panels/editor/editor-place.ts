/** A file in the code editor, or compared with the last commit. */
export interface EditorPlace {
  readonly kind: "file" | "diff";
  /** The folder that the path is relative to: a project's, or a worktree's. */
  readonly root: string;
  readonly path: string;
  /** Where the editor jumps to. Each request is a new record, also for the same position, and is used once. */
  readonly jump?: Position | undefined;
}

/** Counted from 1. */
export interface Position {
  readonly line: number;
  readonly column: number;
}

/** Names an open file in every kind of editor; a path can't hold NUL. */
export const fileKey = (root: string, path: string): string => `${root}\0${path}`;

/** With nested projects, the same file has different keys but one address. */
export const fileAddress = (root: string, path: string): string => `${root}/${path}`.replace(/\/+/g, "/");

export interface FileChange {
  /** Relative to the folder that was compared. */
  readonly path: string;
  /** Git's letter: "A", "D", "M" or another one. */
  readonly status: string;
  readonly additions: number;
  readonly deletions: number;
}

/** The working tree against the last commit. */
export interface ChangeSummary {
  readonly isGitRepo: boolean;
  readonly branch: string | null;
  readonly files: readonly FileChange[];
  readonly diff: string;
}

export const noChanges: ChangeSummary = { isGitRepo: false, branch: null, files: [], diff: "" };

/** The working tree against what is staged. */
export interface ReviewDiff {
  readonly isGitRepo: boolean;
  /** Why nobody can tell whether there is a repository, for the person. */
  readonly problem?: string;
  readonly hasCommits: boolean;
  readonly files: readonly ReviewFile[];
  /** More than `files` when there are many new ones: the others are listed once these are settled. */
  readonly fileCount: number;
}

export const noReview: ReviewDiff = { isGitRepo: false, hasCommits: false, files: [], fileCount: 0 };

export interface ReviewFile {
  readonly path: string;
  readonly status: "A" | "M" | "D";
  readonly additions: number;
  readonly deletions: number;
  readonly hunks: readonly DiffHunk[];
  readonly binary: boolean;
}

export interface DiffHunk {
  /** Its place in the file, from 0. */
  readonly index: number;
  /** The line that begins with "@@". */
  readonly header: string;
  /** With their leading "+", "-" or blank. */
  readonly lines: readonly string[];
}

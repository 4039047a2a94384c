import type { FileChange } from "./changes.ts";

export interface GitStatus {
  readonly isGitRepo: boolean;
  /** Why nobody can tell whether there is a repository, for the person. */
  readonly problem?: string;
  /** Null on a detached checkout. */
  readonly branch: string | null;
  readonly branches: readonly string[];
  readonly staged: readonly FileChange[];
  readonly unstagedCount: number;
  readonly ahead: number;
  readonly behind: number;
  readonly hasUpstream: boolean;
  readonly upstream: string | null;
  readonly remotes: readonly string[];
  /** Short hash, a blank and the subject. */
  readonly lastCommit: string | null;
}

export const noRepository: GitStatus = {
  isGitRepo: false,
  branch: null,
  branches: [],
  staged: [],
  unstagedCount: 0,
  ahead: 0,
  behind: 0,
  hasUpstream: false,
  upstream: null,
  remotes: [],
  lastCommit: null,
};

export interface BlameInfo {
  readonly commit: string;
  readonly shortCommit: string;
  readonly uncommitted: boolean;
  readonly author: string;
  readonly authorTime: number | null;
  readonly summary: string;
}

export interface PushResult {
  readonly remote: string;
  readonly branch: string;
  /** The push created the upstream. */
  readonly setUpstream: boolean;
}

/** `needsForceWithLease`: the push may succeed when it is forced. */
export type PushAnswer =
  | ({ readonly ok: true } & PushResult)
  | { readonly ok: false; readonly error: string; readonly needsForceWithLease?: boolean };

export interface ProjectGitInfo {
  readonly isGitRepo: boolean;
  readonly hasCommits: boolean;
}

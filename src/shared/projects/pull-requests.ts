export interface PullRequest {
  readonly number: number;
  readonly url: string;
  readonly title: string;
  readonly state: "OPEN" | "MERGED" | "CLOSED";
  readonly isDraft: boolean;
  readonly headRefName?: string;
  readonly baseRefName?: string;
  readonly mergeable?: string;
  readonly checks?: CheckSummary;
  /** When the application read it. */
  readonly updatedAt: number;
}

export interface CheckSummary {
  readonly pass: number;
  readonly fail: number;
  readonly pending: number;
  readonly total: number;
}

export type GhAvailability =
  | { readonly available: true }
  | {
      readonly available: false;
      readonly reason: "missing_gh" | "not_authenticated" | "not_github" | "error";
      readonly message: string;
      /** A command that the person can run to fix it. */
      readonly commandHint?: string;
    };

export interface PullRequestStatus {
  readonly availability: GhAvailability;
  readonly pr: PullRequest | null;
}

export interface PrComment {
  readonly id: string;
  readonly author: string;
  readonly body: string;
  /** These three belong to comments on a line. */
  readonly path?: string;
  readonly line?: number;
  readonly diffHunk?: string;
  /** As the service writes it. */
  readonly createdAt?: string;
  readonly url?: string;
  /** Only on reviews. */
  readonly state?: string;
}

/** In the order in which they are offered. */
export const mergeMethods = ["squash", "merge", "rebase"] as const;
export type MergeMethod = (typeof mergeMethods)[number];

/** Names the state's text, "core.pr.state.…", and chooses its look. */
export function pullRequestStateWord({
  state,
  isDraft,
}: PullRequest): "merged" | "closed" | "draft" | "open" {
  if (state === "MERGED") return "merged";
  if (state === "CLOSED") return "closed";
  return isDraft ? "draft" : "open";
}

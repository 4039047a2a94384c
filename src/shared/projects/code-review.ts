/** What a model found in the changes before a commit. */
export interface ReviewResult {
  readonly findings: readonly ReviewFinding[];
  readonly modelId: string;
  /**
   * Null is not 0: code that adds costs up has to handle it first.
   */
  readonly costUsd: number | null;
  readonly diffTruncated: boolean;
}

export interface ReviewFinding {
  readonly id: string;
  readonly file: string;
  /**
   * May be null, so a finding can name a file without a line in it.
   */
  readonly line: number | null;
  readonly severity: "high" | "medium" | "low";
  readonly title: string;
  readonly body: string;
}

export interface CommitSuggestion {
  readonly message: string;
  readonly modelId: string;
  readonly costUsd: number | null;
}

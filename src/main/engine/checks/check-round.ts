/** A run that fixes what the checks after the previous run have found. */
export interface CheckRound {
  /** From 1. */
  readonly round: number;
  readonly prompt: string;
  /** How many there were, and as the person reads them. */
  readonly errorCount: number;
  readonly errorSummary: string;
  /** Since the person's message. An error counts until it is fixed, even if a round leaves its file alone. */
  readonly changedFiles: readonly string[];
}

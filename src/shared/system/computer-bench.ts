/** A test of how well and how fast models use the computer. */
export interface ComputerBenchSuite {
  /** The file that describes it. */
  readonly path: string;
  readonly tasks: readonly string[];
  readonly models: readonly string[];
  readonly repeats: number;
}

export interface ComputerBenchStatus {
  readonly running: boolean;
  readonly done: number;
  readonly total: number;
  /** Of the running test, or of the last one. */
  readonly rows: readonly BenchSummary[];
}

/** All runs of one model with one effort. */
export interface BenchSummary {
  readonly model: string;
  readonly effort: string;
  readonly runs: number;
  readonly correct: number;
  readonly medianMs: number;
  readonly meanToolCalls: number;
  /** Null when any run has no price. */
  readonly costUsd: number | null;
}

/** Work time and usage of one thread. Times are epoch milliseconds, money is USD. */
export interface ThreadStats {
  readonly createdAt: number;
  /** Summed time of the runs that have ended. */
  readonly workMs: number;
  readonly runs: number;
  /** Null when nothing could be priced. */
  readonly costUsd: number | null;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cacheReadTokens: number;
  readonly requests?: number;
  /** Oldest first, the last 300. */
  readonly log: readonly StatsLogEntry[];
  readonly lines?: number;
  /** Rebuilt from an old thread that had no statistics. */
  readonly approx?: true;
  /** The open run: its start, and the totals at that moment. */
  readonly runningSince?: number;
  readonly runStartCost?: number;
  readonly runStartUsage?: UsageCounts;
}

export interface UsageCounts {
  readonly input: number;
  readonly output: number;
  readonly cache: number;
  readonly requests: number;
}

/** One run, or one model call beside the runs. */
export interface StatsLogEntry {
  /** When it ended. */
  readonly at: number;
  readonly ms: number;
  /** 0 when the model has no price. */
  readonly cost: number;
  /** These are absent in the single entry of a rebuilt record. */
  readonly input?: number;
  readonly output?: number;
  readonly cache?: number;
  readonly requests?: number;
  readonly model?: string;
  readonly unpriced?: boolean;
  /** Changed lines and files of a run. */
  readonly lines?: number;
  readonly files?: number;
}

/** What spending limits count beside the threads: a gateway request without one, or the runs of a deleted one. */
export interface AccountUsageEntry extends UsageCounts {
  /** The deleted thread. */
  readonly threadId?: string;
  readonly at: number;
  readonly ms: number;
  readonly cost: number;
  readonly model: string;
  readonly unpriced?: true;
}

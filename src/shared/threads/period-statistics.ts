import { liveRunDelta, runUsageDelta } from "./run-statistics.ts";
import type { AccountUsageEntry, StatsLogEntry, ThreadStats, UsageCounts } from "./statistics.ts";
import type { ThreadSummary } from "./thread.ts";

/** All but the last end now: today, the last days with today, and this month. */
export const statsRanges = ["today", "7d", "30d", "month", "all"] as const;
export type StatsRange = (typeof statsRanges)[number];

export const dayMs = 24 * 60 * 60 * 1000;

/** Days are counted back in steps of 24 hours, also across a change of the clocks. */
export function rangeStart(range: StatsRange, now: number): number {
  const day = new Date(now);
  day.setHours(0, 0, 0, 0);
  switch (range) {
    case "today":
      return day.getTime();
    case "7d":
      return day.getTime() - 6 * dayMs;
    case "30d":
      return day.getTime() - 29 * dayMs;
    case "month":
      return day.setDate(1);
    case "all":
      return 0;
  }
}

export interface PeriodStats extends UsageCounts {
  /** USD. */
  readonly cost: number;
  readonly ms: number;
  readonly runs: number;
  /** Some of it is from before requests were counted. */
  readonly untracked: boolean;
}

const emptyPeriodStats: PeriodStats = {
  cost: 0,
  ms: 0,
  runs: 0,
  input: 0,
  output: 0,
  cache: 0,
  requests: 0,
  untracked: false,
};

type ThreadWithStats = Pick<ThreadSummary, "modelId"> & { readonly stats?: ThreadStats };

/** A run that still goes on counts as it is now. */
export function threadPeriodStats({ stats }: ThreadWithStats, range: StatsRange, now: number): PeriodStats {
  if (!stats) return emptyPeriodStats;
  const open = liveRunDelta(stats, now);
  if (range === "all") {
    return {
      // The totals hold the open run already.
      cost: stats.costUsd ?? 0,
      ms: stats.workMs + (open?.ms ?? 0),
      runs: stats.runs + (open ? 1 : 0),
      input: stats.inputTokens,
      output: stats.outputTokens,
      cache: stats.cacheReadTokens,
      requests: stats.requests ?? 0,
      untracked: stats.requests === undefined && stats.inputTokens > 0,
    };
  }
  const entries = entriesIn(stats, range, now);
  const sum = (amount: (entry: StatsLogEntry) => number | undefined, ofOpenRun = 0) =>
    entries.reduce((total, entry) => total + (amount(entry) ?? 0), ofOpenRun);
  const used = runUsageDelta(stats);
  return {
    cost: sum(({ cost }) => cost, open?.cost),
    ms: sum(({ ms }) => ms, open?.ms),
    runs: entries.length + (open ? 1 : 0),
    input: sum(({ input }) => input, used.input),
    output: sum(({ output }) => output, used.output),
    cache: sum(({ cache }) => cache, used.cache),
    requests: sum(({ requests }) => requests, used.requests),
    untracked: entries.some(({ requests }) => requests === undefined),
  };
}

const entriesIn = ({ log }: ThreadStats, range: StatsRange, now: number) => {
  const start = rangeStart(range, now);
  return log.filter(({ at }) => at >= start);
};

export interface StatsTotals {
  readonly costUsd: number;
  readonly workMs: number;
  readonly runs: number;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cacheReadTokens: number;
  readonly requests: number;
  /** How many threads did anything in the period, … */
  readonly threads: number;
  /** … have statistics that were rebuilt, … */
  readonly approx: number;
  /** … have figures from before requests were counted, … */
  readonly untracked: number;
  /** … or ran on an agent that the person pays elsewhere. */
  readonly ownSubscription: number;
  /** One of them is at work. */
  readonly running: boolean;
}

export function periodTotals(
  threads: readonly ThreadWithStats[],
  range: StatsRange,
  now: number,
): StatsTotals {
  const active = threads
    .map((thread) => ({ thread, period: threadPeriodStats(thread, range, now) }))
    .filter(({ period }) => period.runs !== 0 || period.cost !== 0 || period.ms !== 0);
  const sum = (amount: (period: PeriodStats) => number) =>
    active.reduce((total, { period }) => total + amount(period), 0);
  const count = (isCounted: (entry: (typeof active)[number]) => unknown) => active.filter(isCounted).length;
  return {
    costUsd: sum(({ cost }) => cost),
    workMs: sum(({ ms }) => ms),
    runs: sum(({ runs }) => runs),
    inputTokens: sum(({ input }) => input),
    outputTokens: sum(({ output }) => output),
    cacheReadTokens: sum(({ cache }) => cache),
    requests: sum(({ requests }) => requests),
    threads: active.length,
    approx: count(({ thread }) => thread.stats?.approx),
    untracked: count(({ period }) => period.untracked),
    ownSubscription: count(({ thread }) => ranOnLocalAgent(thread, range, now)),
    running: active.some(({ thread }) => thread.stats?.runningSince !== undefined),
  };
}

function ranOnLocalAgent({ stats, modelId }: ThreadWithStats, range: StatsRange, now: number): boolean {
  const entries = stats ? entriesIn(stats, range, now) : [];
  const models = entries.length > 0 ? entries.map((entry) => entry.model ?? modelId) : [modelId];
  return models.some((model) => model.startsWith("local:"));
}

/** What requests cost that belong to no thread. */
export function accountCostSince(
  log: readonly AccountUsageEntry[],
  range: StatsRange,
  now: number,
): { readonly costUsd: number; readonly unpriced: number } {
  const entries = log.filter(({ at }) => at >= rangeStart(range, now));
  return {
    costUsd: entries.reduce((total, { cost }) => total + cost, 0),
    unpriced: entries.reduce((total, { unpriced, requests }) => total + (unpriced ? requests : 0), 0),
  };
}

/*
 * Sums the spending of threads into fixed 24-hour buckets and projects the month's cost from them.
 * Each thread's log is first reduced to its own busy days, which are cached per thread, and these
 * are then added up across threads. The forecast takes its daily average from the same buckets,
 * but its month and today totals from the range rows.
 */
import { dayMs, rangeStart } from "../../../shared/threads/period-statistics.ts";
import { liveRunDelta, runUsageDelta } from "../../../shared/threads/run-statistics.ts";
import type { StatsLogEntry } from "../../../shared/threads/statistics.ts";
import { type CountedThread, memoizeByThread } from "./memoize-by-thread.ts";
import { sumTotals, threadRows } from "./range-figures.ts";

export interface DayBucket {
  start: number;
  cost: number;
  ms: number;
  requests: number;
  /** Input plus output. */
  tokens: number;
  runs: number;
}

const chartDays = 14;
const forecastDays = 7;

const memoized = memoizeByThread<readonly DayBucket[]>();

/** The last days, oldest first. Today's bucket has no end: a day may have 25 hours. */
export function dailySpend(threads: readonly CountedThread[], now: number): readonly DayBucket[] {
  // Today is the last of the 14 buckets, so the first one starts 13 days before today's start.
  const first = rangeStart("today", now) - (chartDays - 1) * dayMs;
  // The first day is all that the cached buckets of an idle thread depend on here, so they are
  // computed again once the day changes.
  const key = String(first);
  // The sums go into fresh buckets, because those from the cache are used again by later calls and
  // must not be changed.
  const buckets = emptyBuckets(first);
  for (const thread of threads) {
    for (const own of memoized(thread, key, () => busyDaysOf(thread, first, now))) {
      // Both starts are counted from the same `first`, so the division gives a whole index: a
      // bucket starting two days after it has index 2.
      const bucket = buckets[(own.start - first) / dayMs];
      if (bucket) add(bucket, own, own.tokens, own.runs);
    }
  }
  return buckets;
}

function busyDaysOf({ stats }: CountedThread, first: number, now: number): readonly DayBucket[] {
  // A run that is still open isn't in the log yet, so it is added as one more entry dated `now`
  // and counts towards today.
  const open = liveRunDelta(stats, now);
  const entries: readonly StatsLogEntry[] = open
    ? [...stats.log, { at: now, ...open, ...runUsageDelta(stats) }]
    : stats.log;
  const buckets = emptyBuckets(first);
  for (const entry of entries) {
    if (entry.at < first) continue;
    // The upper bound keeps the 25th hour of a long day in today's bucket. An entry 24.5 hours
    // after today's start would get index 14, and is put in 13 instead.
    const bucket = buckets[Math.min(Math.floor((entry.at - first) / dayMs), chartDays - 1)];
    if (bucket) add(bucket, entry, (entry.input ?? 0) + (entry.output ?? 0), 1);
  }
  // Days without a run are dropped so that the cache holds little. A day whose runs cost nothing
  // is kept, because each entry counts as one run.
  return buckets.filter(({ runs }) => runs > 0);
}

const emptyBuckets = (first: number): DayBucket[] =>
  Array.from({ length: chartDays }, (_, day) => ({
    start: first + day * dayMs,
    cost: 0,
    ms: 0,
    requests: 0,
    tokens: 0,
    runs: 0,
  }));

/**
 * Takes tokens and runs separately because a log entry has neither as a field: its tokens are
 * split into input and output, and it stands for one run.
 */
function add(
  bucket: DayBucket,
  { cost, ms, requests = 0 }: Pick<StatsLogEntry, "cost" | "ms" | "requests">,
  tokens: number,
  runs: number,
): void {
  bucket.cost += cost;
  bucket.ms += ms;
  bucket.requests += requests;
  bucket.tokens += tokens;
  bucket.runs += runs;
}

export interface SpendForecast {
  /** The average of the last seven days. */
  readonly perDay: number;
  readonly today: number;
  readonly monthToDate: number;
  readonly monthEnd: number;
  readonly daysLeftInMonth: number;
  /** Null without a limit, or when nothing was spent lately. */
  readonly daysToMonthlyLimit: number | null;
}

/**
 * With 40 spent this month, an average of 2 a day and 20 days left, the month ends at 80, and a
 * limit of 100 is 30 days away. A limit that is already passed gives 0 days, and a limit of 0
 * counts as no limit.
 */
export function spendForecast(
  threads: readonly CountedThread[],
  now: number,
  monthlyLimit: number | null,
): SpendForecast {
  const week = dailySpend(threads, now).slice(-forecastDays);
  // Divides by seven even if some days had no spending, and today counts as a full day. A week
  // that cost 14 gives 2 per day.
  const perDay = week.reduce((sum, { cost }) => sum + cost, 0) / forecastDays;
  const monthToDate = sumTotals(threadRows(threads, "month", now)).costUsd;
  const date = new Date(now);
  // Day 0 of the next month is the last day of this one. On 10 April this is 30 - 10 = 20, and on
  // the last day of a month it is 0.
  const daysLeftInMonth = new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate() - date.getDate();
  return {
    perDay,
    today: sumTotals(threadRows(threads, "today", now)).costUsd,
    monthToDate,
    monthEnd: monthToDate + perDay * daysLeftInMonth,
    daysLeftInMonth,
    daysToMonthlyLimit:
      monthlyLimit && perDay > 0 ? Math.max((monthlyLimit - monthToDate) / perDay, 0) : null,
  };
}

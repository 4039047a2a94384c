/*
 * Checks the figures behind the statistics views, from rows and totals to rankings, daily spend,
 * the forecast and the CSV export. The tasks are built by hand around one fixed time, with run
 * making log entries and thread deriving the totals from them. Tests that need totals and log to
 * disagree override the stats.
 */
import { afterEach, expect, test, vi } from "vitest";
import { dayMs, periodTotals, statsRanges } from "../../../shared/threads/period-statistics.ts";
import type { StatsLogEntry, ThreadStats } from "../../../shared/threads/statistics.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { emptyThreadStats } from "../../../shared/threads/thread-statistics.ts";
import { dailySpend, spendForecast } from "./daily-spend.ts";
import { cacheSavings, rankThreads, spendByModel, sumTotals, threadRows } from "./range-figures.ts";
import { statisticsCsv } from "./statistics-csv.ts";

// Brings back the real time zone after the test that stubs TZ.
afterEach(() => vi.unstubAllEnvs());

/**
 * Month 5 is June, so this is noon on 20 June, local time. From noon, a step of whole days lands
 * on the intended date even if the clocks change by an hour.
 */
const now = new Date(2025, 5, 20, 12).getTime();
const run = (daysAgo: number, cost: number, rest: Partial<StatsLogEntry> = {}): StatsLogEntry => ({
  at: now - daysAgo * dayMs,
  ms: 45_000,
  cost,
  requests: 1,
  ...rest,
});

/**
 * Counts 45 seconds and one request for each run, as run does by default. The stats argument is
 * spread last, so it wins over the derived totals. The title doubles as the id and should be
 * unique within a test.
 */
function thread(
  title: string,
  log: readonly StatsLogEntry[],
  stats: Partial<ThreadStats> = {},
): ThreadSummary {
  const costUsd = log.reduce((sum, { cost }) => sum + cost, 0);
  const counts = { runs: log.length, requests: log.length, workMs: log.length * 45_000, costUsd };
  const place = { projectPath: "/shop", cwd: "/shop", budgetUsd: null, updatedAt: 0 };
  return {
    id: title,
    title,
    modelId: "new",
    ...place,
    stats: { ...emptyThreadStats(0), ...counts, log, ...stats },
  };
}

/**
 * Its open run began a day ago at a cost of 1 and now stands at 3, so it has spent 2 so far; the
 * other 1 is in the log.
 */
const running = thread("running", [run(3, 1)], { costUsd: 3, runStartCost: 1, runningSince: now - dayMs });

test.each(statsRanges)("cached totals of %s follow the clock as the uncached ones do", (range) => {
  const threads = [running, thread("idle", [run(25, 4), run(6, 2), run(0, 1, { model: "local:a" })])];
  // The same task objects are read at all three times, so a total cached at the first would show
  // up as stale at the later ones.
  for (const time of [now, now + 1_000, now + dayMs]) {
    expect(sumTotals(threadRows(threads, range, time))).toEqual(periodTotals(threads, range, time));
  }
});

test("runs count for their own model, and what the log has lost for the current one", () => {
  const old = [run(2, 0.1, { model: "old" }), run(1, 0.2, { model: "older" })];
  const costs = (summary: ThreadSummary) =>
    spendByModel(threadRows([summary], "all", now)).map(({ model, cost }) => `${model} ${cost.toFixed(2)}`);
  // The log holds 1.30 of the 5.00. The missing 3.70 and the run without a model, 1.00, both go to
  // the current model: 4.70.
  expect(costs(thread("long", [...old, run(0, 1)], { costUsd: 5 }))).toEqual([
    "new 4.70",
    "older 0.20",
    "old 0.10",
  ]);
  // The excess here is mere floating-point noise and must not produce a row for "new".
  expect(costs(thread("switched", old, { costUsd: 0.1 + 0.2 + 1e-16 }))).toEqual(["older 0.20", "old 0.10"]);
});

test("cached tokens save the difference of the prices, where there is one", () => {
  const models = [
    { id: "cheaper", inputPerMillion: 5, cachedInputPerMillion: 1 },
    { id: "same", inputPerMillion: 5, cachedInputPerMillion: 5 },
  ];
  const spends = ["cheaper", "same", "unknown"].map((model) => ({ model, cache: 500_000 }));
  // "cheaper" saves 0.5 million × (5 − 1) = 2 dollars. "same" has no price difference and
  // "unknown" no price, so their 500,000 tokens each count as unpriced.
  expect(cacheSavings(spends, models)).toEqual({ usd: 2, unpriced: 1_000_000 });
});

test("tasks with the same lines are ranked by cost, and those outside the range not at all", () => {
  const threads = [
    thread("cheap", [run(0, 1, { lines: 5 })]),
    thread("dear", [run(0, 2, { lines: 5 })]),
    thread("long", [run(0, 0.5, { lines: 9 })]),
    thread("earlier", [run(8, 9, { lines: 99 })]),
  ];
  // "earlier" has the most lines, but its run is 8 days old and falls outside the 7 days.
  const ranked = rankThreads(threadRows(threads, "7d", now), "lines");
  expect(ranked.map(({ summary }) => summary.title)).toEqual(["long", "dear", "cheap"]);
});

test("each run counts on its day, and an open one wholly today", () => {
  const days = dailySpend([running, thread("idle", [run(14, 9), run(13, 4), run(0, 0.5)])], now);
  // The first of the 14 days is 13 days ago, so the cost of 9 from day 14 is left out. Today holds
  // the open run's 2 plus 0.5.
  expect(days.map(({ cost }) => cost)).toEqual([4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 2.5]);
});

test("the last hour of a 25-hour day belongs to today", () => {
  vi.stubEnv("TZ", "Europe/Berlin");
  // Berlin sets its clocks back on this day, so 23:30 is 24.5 hours after midnight. Counting days
  // as 24 hours would misplace the run.
  const at = Date.parse("2025-10-26T23:30:00+01:00");
  expect(dailySpend([thread("late", [run(0, 1, { at })])], at).at(-1)).toMatchObject({
    start: Date.parse("2025-10-26T00:00:00+02:00"),
    cost: 1,
  });
});

// First case: 14 in the last week is 2 a day; with 10 days of June left, 17 becomes 37, and the 10
// still free under the limit last 5 days. Second: the limit is already passed, hence 0. Third:
// nothing was spent in the last week, so the limit is never reached, hence null.
test.each([
  [[run(10, 3), run(1, 14)], 27, { perDay: 2, monthToDate: 17, monthEnd: 37, daysToMonthlyLimit: 5 }],
  [[run(1, 14)], 10, { daysToMonthlyLimit: 0 }],
  [[run(10, 3)], 10, { monthEnd: 3, daysToMonthlyLimit: null }],
])("the forecast carries the last week to the month's end (%#)", (log, limit, forecast) => {
  expect(spendForecast([thread("task", log)], now, limit)).toMatchObject(forecast);
});

test.each([
  ["plain", "plain"],
  ['a; "b"', '"a; ""b"""'],
  ["=SUM(A1,A2)", `"'=SUM(A1,A2)"`],
  ["+1", "'+1"],
  ["-1", "'-1"],
  ["@name", "'@name"],
])("the title %s is exported as %s", (title, cell) => {
  // Two runs of 45 seconds make the 1.5 minutes expected below.
  const { content } = statisticsCsv([thread(title, [run(0, 0.25), run(0, 0.25)])], "all", now, () => "Shop");
  const epoch = "1970-01-01T00:00:00.000Z";
  expect(content.split("\n")[1]).toBe(`Shop,${cell},new,,${epoch},${epoch},All time,2,2,1.5,0.5000,0,0,0`);
});

test("a task whose time is no date is exported without it", () => {
  // 1e300 is beyond what a Date can hold, and toISOString would throw on it; the cell stays empty
  // instead.
  const damaged = { ...thread("Tea", []), updatedAt: 1e300 };
  expect(statisticsCsv([damaged], "all", now, () => "Shop").content).toContain(
    "Shop,Tea,new,,1970-01-01T00:00:00.000Z,,All time",
  );
});

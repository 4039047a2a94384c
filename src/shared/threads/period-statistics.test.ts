/*
 * Checks where periods begin and what is summed in them, for threads and for requests outside of
 * threads. The times are built from local dates, as `rangeStart` cuts days at local midnight.
 */
import { expect, test } from "vitest";
import { accountCostSince, dayMs, periodTotals, rangeStart, type StatsRange } from "./period-statistics.ts";
import type { StatsLogEntry, ThreadStats } from "./statistics.ts";
import { emptyThreadStats } from "./thread-statistics.ts";

/**
 * Half past midnight, so that a run begun shortly before belongs to yesterday.
 */
const now = new Date(2026, 5, 15, 0, 30).getTime();
const today = new Date(2026, 5, 15).getTime();

// Today is one of the days: "7d" goes back six, from 15 to 9 June.
test.each<[StatsRange, number]>([
  ["today", today],
  ["7d", today - 6 * dayMs],
  ["30d", today - 29 * dayMs],
  ["month", new Date(2026, 5, 1).getTime()],
  ["all", 0],
])("%s begins at %d", (range, start) => {
  expect(rangeStart(range, now)).toBe(start);
});

const run = (at: number, cost: number, fields: Partial<StatsLogEntry> = {}): StatsLogEntry => ({
  at,
  ms: 1000,
  cost,
  input: 10,
  requests: 1,
  ...fields,
});
const thread = (fields: Partial<ThreadStats>, modelId = "m") => ({
  modelId,
  stats: { ...emptyThreadStats(0), ...fields },
});

test("a period has the runs that ended in it and the whole of those that still go on", () => {
  const threads = [
    thread({
      costUsd: 9,
      runs: 2,
      inputTokens: 70,
      requests: 7,
      log: [run(today - 1, 4), run(today, 2)],
      // Begun yesterday.
      runningSince: today - 1000,
      runStartCost: 6,
      runStartUsage: { input: 20, output: 0, cache: 0, requests: 2 },
    }),
    thread({ costUsd: 1, runs: 1, approx: true, log: [run(today, 1, { requests: undefined })] }, "local:a"),
    thread({ costUsd: 5, runs: 1, log: [run(today - dayMs, 5)] }),
    { modelId: "m" },
  ];
  // The open run adds what it has used since its start: cost 2 + (9 - 6) + 1 = 6, input 10 + (70 -
  // 20) + 10 = 70, requests 1 + (7 - 2) = 6. The third thread's only run ended yesterday, and the
  // fourth has no statistics.
  expect(periodTotals(threads, "today", now)).toMatchObject({
    costUsd: 6,
    runs: 3,
    threads: 2,
    inputTokens: 70,
    requests: 6,
    approx: 1,
    untracked: 1,
    ownSubscription: 1,
    running: true,
  });
  // Here the threads' own totals count, 9 + 1 + 5, and the open run is added only to the number of
  // runs.
  expect(periodTotals(threads, "all", now)).toMatchObject({ costUsd: 15, runs: 5, threads: 3, requests: 7 });
});

test("requests without a price are counted and cost nothing", () => {
  const usage = { ms: 1, model: "m", input: 1, output: 1, cache: 0, requests: 1 };
  const log = [
    { ...usage, at: today - 1, cost: 1 },
    { ...usage, at: today, cost: 2 },
    { ...usage, at: today, cost: 0, unpriced: true as const },
  ];
  expect(accountCostSince(log, "today", now)).toEqual({ costUsd: 2, unpriced: 1 });
});

/*
 * Reduces each thread's log to its figures for a range, and derives totals, spending by model,
 * cache savings and rankings from these rows. The rows come first: the other exported functions
 * take them, or spends made from them, and never read a log. A thread's figures are cached, so
 * they must be treated as read-only, and code that adds up rows does so in new objects.
 */
import type { Model } from "../../../shared/account/models.ts";
import {
  type PeriodStats,
  periodTotals,
  rangeStart,
  type StatsRange,
  type StatsTotals,
  threadPeriodStats,
} from "../../../shared/threads/period-statistics.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { type CountedThread, memoizeByThread } from "./memoize-by-thread.ts";

export interface ModelSpend extends Omit<PeriodStats, "untracked"> {
  readonly model: string;
}

interface ThreadFigures {
  readonly period: PeriodStats;
  readonly totals: StatsTotals;
  readonly lines: number;
  readonly byModel: readonly ModelSpend[];
}

/** One thread's figures in a range. */
export interface ThreadRow<Thread extends CountedThread = ThreadSummary> extends ThreadFigures {
  readonly summary: Thread;
}

type Mutable<Record> = { -readonly [Key in keyof Record]: Record[Key] };

/**
 * The figures that are added up by model. Each must exist both in a thread's period figures and in
 * a model's row.
 */
const figureNames = ["cost", "ms", "runs", "requests", "input", "output", "cache"] as const;
const memoized = memoizeByThread<ThreadFigures>();

/** The other functions here work on these rows, so that each log is read once. */
export function threadRows<Thread extends CountedThread>(
  threads: readonly Thread[],
  range: StatsRange,
  now: number,
): readonly ThreadRow<Thread>[] {
  // The start makes cached figures expire when a new day or month begins. The range's name is
  // needed as well, because on the first of a month today and the month start at the same moment.
  const key = `${range} ${rangeStart(range, now)}`;
  return threads.map((summary) => {
    // The cache holds figures only. The summary is put in afterwards from the given thread, so a
    // changed title shows even when the figures are reused.
    const { period, totals, lines, byModel } = memoized(summary, key, () => figuresOf(summary, range, now));
    return { summary, period, totals, lines, byModel };
  });
}

function figuresOf(thread: CountedThread, range: StatsRange, now: number): ThreadFigures {
  const start = rangeStart(range, now);
  const period = threadPeriodStats(thread, range, now);
  const models = new Map<string, Mutable<ModelSpend>>();
  let lines = 0;
  for (const entry of thread.stats.log) {
    if (entry.at < start) continue;
    // An entry that doesn't name its model is counted for the thread's current one.
    const row = rowOf(models, entry.model ?? thread.modelId);
    row.cost += entry.cost;
    row.ms += entry.ms;
    row.runs++;
    row.requests += entry.requests ?? 0;
    row.input += entry.input ?? 0;
    row.output += entry.output ?? 0;
    row.cache += entry.cache ?? 0;
    lines += entry.lines ?? 0;
  }
  // What the log doesn't hold, such as the open run, goes to the thread's current model.
  const current = rowOf(models, thread.modelId);
  // If the period cost 5 and the log's rows add up to 3.8, the current model gets the other 1.2. A
  // negative difference is ignored. The current model has a row even if nothing is added to it,
  // and `spendByModel` later filters out such empty rows.
  for (const name of figureNames) {
    const rest = period[name] - [...models.values()].reduce((sum, row) => sum + row[name], 0);
    // Ignore floating-point residue, which would add a row for a model that never ran.
    if (rest > 1e-9) current[name] += rest;
  }
  // Over all time the thread's own line count is used, or 0 if it has none; a shorter range can
  // only count the lines noted in its log entries.
  return {
    period,
    totals: periodTotals([thread], range, now),
    lines: range === "all" ? (thread.stats.lines ?? 0) : lines,
    byModel: [...models.values()],
  };
}

/**
 * Returns the model's row and adds one with zeros if there is none. Callers change the returned
 * object directly, which updates the map.
 */
function rowOf(rows: Map<string, Mutable<ModelSpend>>, model: string): Mutable<ModelSpend> {
  const known = rows.get(model);
  if (known) return known;
  const row = { model, cost: 0, ms: 0, runs: 0, requests: 0, input: 0, output: 0, cache: 0 };
  rows.set(model, row);
  return row;
}

/** The same as `periodTotals` of the rows' threads. */
export function sumTotals(rows: readonly ThreadFigures[]): StatsTotals {
  // The totals of an empty list only supply the names of the numeric fields, and each value is
  // then overwritten. `running` is taken out because it is a flag and can't be summed.
  const { running, ...sums } = periodTotals([], "all", 0);
  for (const name of Object.keys(sums) as (keyof typeof sums)[]) {
    sums[name] = rows.reduce((sum, { totals }) => sum + totals[name], 0);
  }
  return { ...sums, running: rows.some(({ totals }) => totals.running) };
}

export const sumLines = (rows: readonly ThreadFigures[]): number =>
  rows.reduce((sum, { lines }) => sum + lines, 0);

/** The most expensive first. */
export function spendByModel(rows: readonly ThreadFigures[]): readonly ModelSpend[] {
  const models = new Map<string, Mutable<ModelSpend>>();
  for (const { byModel } of rows) {
    for (const spend of byModel) {
      // This map is new, so the sums go into rows of its own. Adding to a `byModel` row instead
      // would change the cached figures of a thread.
      const row = rowOf(models, spend.model);
      for (const name of figureNames) row[name] += spend[name];
    }
  }
  // A model with neither cost, runs nor requests is left out. Models of equal cost are ordered by
  // their requests.
  return [...models.values()]
    .filter(({ cost, runs, requests }) => cost > 0 || runs > 0 || requests > 0)
    .sort((one, other) => other.cost - one.cost || other.requests - one.requests);
}

type Prices = Pick<Model, "id" | "inputPerMillion" | "cachedInputPerMillion">;

/** The savings from cached input, and the number of cached tokens whose model has no cache price. */
export function cacheSavings(
  spends: readonly Pick<ModelSpend, "model" | "cache">[],
  models: readonly Prices[],
): { readonly usd: number; readonly unpriced: number } {
  const savings = { usd: 0, unpriced: 0 };
  for (const { model, cache } of spends) {
    const { inputPerMillion: input = null, cachedInputPerMillion: cached = null } =
      models.find(({ id }) => id === model) ?? {};
    // With 2,000,000 cached tokens, an input price of 3 and a cached price of 0.3, the saving is
    // 5.4. An unknown model has null for both prices, so its tokens count as unpriced, as do those
    // whose cached price isn't below the input price.
    if (input !== null && cached !== null && cached < input)
      savings.usd += (cache * (input - cached)) / 1_000_000;
    else savings.unpriced += cache;
  }
  return savings;
}

export type RankKey = "cost" | "time" | "requests" | "lines";

/**
 * Lines are kept beside the period, and time is called `ms` in it. The other two keys are also the
 * names of period fields.
 */
export const rankFigure = ({ period, lines }: ThreadFigures, key: RankKey): number =>
  key === "lines" ? lines : period[key === "time" ? "ms" : key];

/**
 * Filtering first makes a new array, so the sort doesn't reorder the caller's rows. Equal figures
 * are ordered by cost and then by time.
 */
export const rankThreads = <Row extends ThreadFigures>(rows: readonly Row[], key: RankKey): readonly Row[] =>
  rows
    .filter(({ period }) => period.cost > 0 || period.ms > 0)
    .sort(
      (one, other) =>
        rankFigure(other, key) - rankFigure(one, key) ||
        other.period.cost - one.period.cost ||
        other.period.ms - one.period.ms,
    );

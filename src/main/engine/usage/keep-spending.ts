import { rangeStart } from "../../../shared/threads/period-statistics.ts";
import type { AccountUsageEntry, StatsLogEntry } from "../../../shared/threads/statistics.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";

/** Deleting a thread gives no money back: its cost goes on counting towards the spending limits. */
export async function keepSpending(
  settings: Pick<SettingsStore, "recordDeletedThread">,
  { id, stats, modelId }: ThreadSummary,
): Promise<void> {
  const now = Date.now();
  const today = rangeStart("today", now);
  const paid = stats.log.filter(({ at, cost }) => cost > 0 && at >= rangeStart("month", now));
  // That log is short, so it gets one entry for each limit instead of every run.
  const parts = [paid.filter(({ at }) => at < today), paid.filter(({ at }) => at >= today)];
  const sums = parts.filter((part) => part.length > 0).map((part) => sumUp(part, modelId));
  await settings.recordDeletedThread(id, sums);
}

function sumUp(entries: readonly StatsLogEntry[], model: string): AccountUsageEntry {
  const sum = (amount: (entry: StatsLogEntry) => number | undefined) =>
    entries.reduce((total, entry) => total + (amount(entry) ?? 0), 0);
  return {
    at: Math.max(...entries.map(({ at }) => at)),
    ms: sum(({ ms }) => ms),
    cost: sum(({ cost }) => cost),
    input: sum(({ input }) => input),
    output: sum(({ output }) => output),
    cache: sum(({ cache }) => cache),
    requests: sum(({ requests }) => requests),
    model,
  };
}

import { translate } from "../../../shared/texts/translate.ts";
import { type StatsRange, threadPeriodStats } from "../../../shared/threads/period-statistics.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";

const columns = [
  "project",
  "task",
  "model",
  "status",
  "created",
  "lastActive",
  "range",
  "runs",
  "requests",
  "workMinutes",
  "costUsd",
  "inputTokens",
  "outputTokens",
  "cachedTokens",
] as const;

/** Tells a spreadsheet that the file is UTF-8. */
const byteOrderMark = "\uFEFF";

/** The file to save: one line for each thread. */
export function statisticsCsv(
  threads: readonly ThreadSummary[],
  range: StatsRange,
  now: number,
  projectName: (path: string) => string,
) {
  const lines = threads.map((thread) => {
    const { cost, ms, runs, requests, input, output, cache } = threadPeriodStats(thread, range, now);
    const texts = [
      projectName(thread.projectPath),
      thread.title,
      thread.modelId,
      statusOf(thread),
      dateCell(thread.stats.createdAt),
      dateCell(thread.updatedAt),
      translate(`core.stats.ranges.${range}`),
    ];
    const numbers = [runs, requests, (ms / 60_000).toFixed(1), cost.toFixed(4), input, output, cache];
    return [...texts.map(textCell), ...numbers].join(",");
  });
  const header = columns.map((column) => textCell(translate(`panel.stats.csv.${column}`))).join(",");
  return {
    content: byteOrderMark + [header, ...lines].join("\n"),
    defaultName: `${translate("panel.stats.csv.filePrefix")}-${new Date(now).toISOString().slice(0, 10)}.csv`,
    label: translate("panel.stats.csv.fileLabel"),
    extension: "csv",
  };
}

function statusOf({ archived, pinned }: ThreadSummary): string {
  if (archived) return translate("panel.stats.csv.archived");
  return pinned ? translate("panel.stats.csv.pinned") : "";
}

/** A damaged task file may hold a time that is no date. */
function dateCell(time: number): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? "" : date.toISOString();
}

/** Without the apostrophe a spreadsheet would run a task's title as a formula. */
function textCell(text: string): string {
  const safe = /^[=+\-@]/.test(text) ? `'${text}` : text;
  return /[",;\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

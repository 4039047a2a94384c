/*
 * Ties each figure of a day to its label, its reader and its formatter, so a view can switch
 * metrics without knowing their units. The task ranks borrow those labels, and the helpers below
 * reuse the formatters, so a count is worded alike wherever it appears. Labels and money formats
 * are worked out at each call, which lets them follow the current language and preferences.
 */
import { formatMoney } from "../../../shared/account/money.ts";
import { formatLocaleNumber, formatTokens } from "../../../shared/texts/numbers.ts";
import { formatDuration } from "../../../shared/texts/times.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { getPreferences } from "../../base/state/preferences.ts";

/** What was spent on one day. */
export interface DaySpend {
  readonly cost: number;
  readonly requests: number;
  /** Sent and received. */
  readonly tokens: number;
  readonly ms: number;
}

/** The metrics of the daily chart, in display order. Labels follow the language. */
export const dayMetrics = {
  cost: {
    label: () => translate("panel.race.statCost"),
    read: ({ cost }: DaySpend) => cost,
    format: (usd: number) => formatMoney(usd, getPreferences()),
  },
  requests: {
    label: () => translate("panel.stats.pairRequests"),
    read: ({ requests }: DaySpend) => requests,
    format: (count: number) =>
      translate("panel.common.requestCount", { count, formatted: formatLocaleNumber(count) }),
  },
  tokens: {
    label: () => translate("panel.race.statTokens"),
    read: ({ tokens }: DaySpend) => tokens,
    format: (count: number) => translate("panel.common.tokenCount", { formatted: formatTokens(count) }),
  },
  time: {
    label: () => translate("panel.race.statDuration"),
    read: ({ ms }: DaySpend) => ms,
    format: formatDuration,
  },
} as const;

/** The metrics that tasks can be ranked by, in display order. */
export const taskRanks = {
  cost: { label: dayMetrics.cost.label, title: () => translate("panel.stats.rankCostTitle") },
  time: { label: dayMetrics.time.label, title: () => translate("panel.stats.rankTimeTitle") },
  requests: { label: dayMetrics.requests.label, title: () => translate("panel.stats.rankRequestsTitle") },
  lines: {
    // Has its own label because DaySpend carries no lines, so there is no daily metric to borrow
    // from.
    label: () => translate("panel.stats.rankLinesLabel"),
    title: () => translate("panel.stats.rankLinesTitle"),
  },
} as const;

/**
 * Null is passed on to formatMoney, which decides how a missing amount reads.
 */
export const formatCost = (usd: number | null): string => formatMoney(usd, getPreferences());
export const formatRequests = dayMetrics.requests.format;

export const formatTokensUsed = (input: number, output: number): string =>
  dayMetrics.tokens.format(input + output);

export const formatRuns = (count: number): string =>
  translate("panel.stats.runCount", { count, formatted: formatLocaleNumber(count) });

/** "12 requests · 40K tokens" */
export const formatUsage = (requests: number, input: number, output: number): string =>
  `${formatRequests(requests)} · ${formatTokensUsed(input, output)}`;

/**
 * Each unit is rounded from the one before, not from the milliseconds: 90 minutes become 2 hours,
 * and 23.5 hours become 24 and so 1 day. A time in the future gives negative minutes and reads as
 * just now.
 */
export function timeAgo(then: number, now: number): string {
  const minutes = Math.round((now - then) / 60_000);
  if (minutes < 1) return translate("panel.stats.agoJustNow");
  if (minutes < 60) return translate("panel.stats.agoMinutes", { count: minutes });
  const hours = Math.round(minutes / 60);
  if (hours < 24) return translate("panel.stats.agoHours", { count: hours });
  const days = Math.round(hours / 24);
  // Days run up to 59, so months start at 2: 60 / 30 = 2, and 75 days round to 3.
  return days < 60
    ? translate("panel.stats.agoDays", { count: days })
    : translate("panel.stats.agoMonths", { count: Math.round(days / 30) });
}

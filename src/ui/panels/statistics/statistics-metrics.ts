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

/** What a chart of days can show, in the order of the choice. Labels follow the language. */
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

/** By what tasks can be ranked, in the order of the choice. */
export const taskRanks = {
  cost: { label: dayMetrics.cost.label, title: () => translate("panel.stats.rankCostTitle") },
  time: { label: dayMetrics.time.label, title: () => translate("panel.stats.rankTimeTitle") },
  requests: { label: dayMetrics.requests.label, title: () => translate("panel.stats.rankRequestsTitle") },
  lines: {
    label: () => translate("panel.stats.rankLinesLabel"),
    title: () => translate("panel.stats.rankLinesTitle"),
  },
} as const;

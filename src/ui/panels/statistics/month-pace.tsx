/*
 * Shows the month's spending so far, its projected end and a sentence on how it relates to the
 * monthly limit. All figures come from one forecast, and the limits come from the preferences. The
 * daily limit only adds a pair to the list, while the monthly one decides the warning look and the
 * sentence.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreferences } from "../../base/state/preferences.ts";
import { StatPair, StatPairs } from "../usage/stat-pairs.tsx";
import { Note, Section } from "./building-blocks.tsx";
import { type SpendForecast, spendForecast } from "./daily-spend.ts";
import { formatCost } from "./statistics-metrics.ts";

/** Where the month's spend is heading, against the person's limits. */
export function MonthPace({
  threads,
  now,
}: {
  readonly threads: readonly ThreadSummary[];
  readonly now: number;
}) {
  const { t } = useLocale();
  const { dailyLimitUsd, monthlyLimitUsd } = usePreferences();
  const forecast = spendForecast(threads, now, monthlyLimitUsd);
  const { perDay, today, monthToDate, monthEnd } = forecast;
  // Both are checked because early in a month the average can still come from last month's days
  // while this month has no spending yet.
  if (perDay <= 0 && monthToDate <= 0) return null;
  // A missing or zero monthly limit becomes infinity, so the section never gets the warning look
  // without a limit.
  return (
    <Section
      title={t("panel.stats.thisMonthPace")}
      isWarning={monthEnd > (monthlyLimitUsd || Number.POSITIVE_INFINITY)}
    >
      <StatPairs isWide>
        <StatPair label={t("panel.stats.dailyAvg7d")} value={formatCost(perDay)} />
        <StatPair label={t("panel.stats.monthToDate")} value={formatCost(monthToDate)} />
        <StatPair label={t("panel.stats.projectedMonthEnd")} value={formatCost(monthEnd)} />
        {dailyLimitUsd ? (
          <StatPair
            label={t("panel.stats.todayVsDailyLimit")}
            value={`${formatCost(today)} / ${formatCost(dailyLimitUsd)}`}
          />
        ) : null}
      </StatPairs>
      <Note>{describeOutlook(forecast, monthlyLimitUsd)}</Note>
    </Section>
  );
}

function describeOutlook(forecast: SpendForecast, limitUsd: number | null): string {
  const { daysToMonthlyLimit: days, daysLeftInMonth: daysLeft } = forecast;
  // Has to come before the check of `days`, which is also null without a limit. After this line
  // null can only mean that nothing was spent lately.
  if (!limitUsd) return translate("panel.stats.forecastNoLimit");
  const limit = formatCost(limitUsd);
  if (days === null) return translate("panel.stats.forecastNoSpendThisWeek", { limit });
  // A limit reached exactly on the last day counts as reached. With 12.4 days to the limit and 20
  // left, the text says 12 of 20.
  return days <= daysLeft
    ? translate("panel.stats.forecastWillReachLimit", { limit, daysToLimit: Math.round(days), daysLeft })
    : translate("panel.stats.forecastUnderLimit", { limit });
}

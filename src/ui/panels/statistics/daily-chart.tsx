/*
 * Draws one bar per day bucket and lets the viewer switch the metric that the bars show. The
 * chosen metric selects a `read` and `format` pair from `dayMetrics`: `read` supplies the bar
 * heights and the sum, and `format` turns that sum into the text beside the title. The only state
 * is the metric and the day under the pointer; the rest is derived from `days` on each render.
 */
import { useState } from "react";
import { formatLocaleNumber, formatTokens } from "../../../shared/texts/numbers.ts";
import { formatDuration, formatShortDay, formatWeekday } from "../../../shared/texts/times.ts";
import { dayMs } from "../../../shared/threads/period-statistics.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { Chips, Section, shareOfLargest } from "./building-blocks.tsx";
import styles from "./daily-chart.module.css";
import type { DayBucket } from "./daily-spend.ts";
import { dayMetrics, formatCost, formatRuns } from "./statistics-metrics.ts";

type Metric = keyof typeof dayMetrics;

/**
 * The order of the keys in `dayMetrics` is the order of the chips. The cast is needed because
 * `Object.keys` is typed as returning plain strings.
 */
const metrics = Object.keys(dayMetrics) as Metric[];
const lowestBarPercent = 4;

/** After a daylight saving change a bucket may start an hour before its day. */
const noonOf = ({ start }: DayBucket) => start + dayMs / 2;

/**
 * Expects the days oldest first and ending with today, since the axis labels the first bucket with
 * its date and the right end as today.
 */
export function DailyChart({ days }: { readonly days: readonly DayBucket[] }) {
  const { t } = useLocale();
  const [metric, setMetric] = useState<Metric>("cost");
  // Holds the `start` of the day under the pointer, which also serves as the column's key, or
  // undefined when the pointer is outside the chart.
  const [pointedAt, setPointedAt] = useState<number>();
  const { read, format } = dayMetrics[metric];
  const total = format(days.reduce((sum, day) => sum + read(day), 0));
  const shareOf = shareOfLargest(days.map(read));
  // A day with a small figure still gets a visible bar, while a day with none gets no bar. With a
  // largest day of 50, a figure of 1 would be 2% high and is raised to 4%.
  const heightOf = (value: number) => (value > 0 ? Math.max(shareOf(value) * 100, lowestBarPercent) : 0);
  const metricSwitch = (
    <Chips
      label={t("panel.stats.chartMetricAria")}
      values={metrics}
      value={metric}
      labelOf={(each) => dayMetrics[each].label()}
      onChange={setMetric}
    />
  );
  // The chart has the image role, so assistive technology gets the label with the total instead of
  // the separate bars.
  return (
    <Section title={t("panel.stats.last14Days")} aside={total} control={metricSwitch}>
      <div
        role="img"
        aria-label={t("panel.stats.last14DaysTotalAria", { total })}
        className={styles.chart}
        onPointerLeave={() => setPointedAt(undefined)}
      >
        {days.map((day) => (
          <div key={day.start} className={styles.column} onPointerEnter={() => setPointedAt(day.start)}>
            <div className={styles.bar} style={{ height: `${heightOf(read(day))}%` }} />
            {pointedAt === day.start && <DayTooltip day={day} />}
          </div>
        ))}
      </div>
      <div className={styles.axis}>
        <span>{days[0] && formatShortDay(noonOf(days[0]))}</span>
        <span>{t("panel.stats.today")}</span>
      </div>
    </Section>
  );
}

/**
 * Shows the same four figures whichever metric the bars are drawn for.
 */
function DayTooltip({ day }: { readonly day: DayBucket }) {
  const { t } = useLocale();
  const figures = [
    [t("panel.race.statCost"), formatCost(day.cost)],
    [t("panel.stats.pairRequests"), formatLocaleNumber(day.requests)],
    [t("panel.race.statTokens"), formatTokens(day.tokens)],
    [t("panel.stats.workLabel"), `${formatDuration(day.ms)} · ${formatRuns(day.runs)}`],
  ];
  return (
    <div role="tooltip" className={styles.tooltip}>
      <strong>{formatWeekday(noonOf(day))}</strong>
      {figures.map(([label, value]) => (
        <div key={label}>
          <span>{label}</span>
          {value}
        </div>
      ))}
    </div>
  );
}

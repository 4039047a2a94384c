/*
 * Lays out the statistics of one project and of all projects. Both views turn their threads into
 * rows for the chosen range once, sum them, and hand the same rows to the cards and breakdowns, so
 * that these agree with each other. Parts with a time span of their own, such as the daily chart,
 * get the threads instead and don't follow the range. The two views share the card for work time.
 */
import type { ReactNode } from "react";
import type { Orvane } from "../../../bridge/orvane.ts";
import { formatLocaleNumber } from "../../../shared/texts/numbers.ts";
import { formatDuration } from "../../../shared/texts/times.ts";
import type { StatsRange, StatsTotals } from "../../../shared/threads/period-statistics.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { ModelBreakdown, ProjectBreakdown, TaskRanking } from "./breakdowns.tsx";
import { StatCard, StatCards } from "./building-blocks.tsx";
import { DailyChart } from "./daily-chart.tsx";
import { dailySpend } from "./daily-spend.ts";
import { GatewayComparison } from "./gateway-comparison.tsx";
import { MonthPace } from "./month-pace.tsx";
import { sumTotals, threadRows } from "./range-figures.ts";
import type { StatisticsData } from "./statistics-data.ts";
import styles from "./statistics-dialog.module.css";
import { formatCost, formatRuns } from "./statistics-metrics.ts";
import { StatisticsNotes } from "./statistics-notes.tsx";
import { SummaryPairs } from "./summary-pairs.tsx";

interface RangeProps {
  readonly data: StatisticsData;
  readonly range: StatsRange;
  /**
   * The ready-made range switch. The views only place it, and the caller must keep it in step with
   * `range`.
   */
  readonly rangeChips: ReactNode;
}

export function ProjectStatistics(props: RangeProps & { onOpenThread(threadId: string): void }) {
  const { data, range, rangeChips, onOpenThread } = props;
  const { t } = useLocale();
  const { now, models, account, projectPath } = data;
  // Undefined means that no project is selected. The range switch is left out too, as there is
  // nothing to apply it to.
  if (projectPath === undefined) return <p className={styles.empty}>{t("panel.stats.noProjectSelected")}</p>;
  const threads = data.threads.project;
  const rows = threadRows(threads, range, now);
  const totals = sumTotals(rows);
  // Counts the project's threads whatever the range, and so does the archived count. They form the
  // "out of" hint beside the range's own number of tasks.
  const total = formatLocaleNumber(threads.length);
  const archived = threads.filter((thread) => thread.archived).length;
  // The average is only computed when the range has tasks, which avoids dividing by zero;
  // otherwise the hint is false and the card omits it. A cost of 12 over 4 tasks gives 3.
  return (
    <>
      {rangeChips}
      <StatCards>
        <StatCard
          isAccent
          label={t("panel.stats.totalCost")}
          value={formatCost(totals.costUsd)}
          hint={
            totals.threads > 0 &&
            t("panel.stats.avgPerTask", { value: formatCost(totals.costUsd / totals.threads) })
          }
        />
        <WorkCard totals={totals} />
        <StatCard
          label={t("panel.stats.tasksLabel")}
          value={formatLocaleNumber(totals.threads)}
          hint={
            archived > 0
              ? t("panel.stats.outOfTasksWithArchived", { total, archived: formatLocaleNumber(archived) })
              : t("panel.stats.outOfTasks", { total })
          }
        />
      </StatCards>
      <SummaryPairs rows={rows} models={models} />
      <DailyChart days={dailySpend(threads, now)} />
      <ModelBreakdown rows={rows} models={models} />
      <TaskRanking rows={rows} nameOf={({ summary }) => summary.title} onOpen={onOpenThread} />
      <StatisticsNotes totals={totals} account={account} />
    </>
  );
}

/**
 * Unlike the view of one project, this one adds the month's pace and the gateway comparison, which
 * both work on the threads of all projects.
 */
export function AllProjectsStatistics({
  data,
  range,
  rangeChips,
  orvane,
}: RangeProps & { readonly orvane: Orvane }) {
  const { t } = useLocale();
  const { now, models, account, projects } = data;
  const threads = data.threads.all;
  const rows = threadRows(threads, range, now);
  const totals = sumTotals(rows);
  // The card of projects and tasks shows the lengths of the whole lists, so it stays the same when
  // the range changes. The cost and work cards beside it do follow the range.
  return (
    <>
      {rangeChips}
      <StatCards>
        <StatCard isAccent label={t("panel.stats.totalCost")} value={formatCost(totals.costUsd)} />
        <WorkCard totals={totals} />
        <StatCard
          label={t("panel.stats.projectsAndTasks")}
          value={`${formatLocaleNumber(projects.length)} · ${formatLocaleNumber(threads.length)}`}
        />
      </StatCards>
      <SummaryPairs rows={rows} models={models} />
      <MonthPace threads={threads} now={now} />
      <DailyChart days={dailySpend(threads, now)} />
      <ModelBreakdown rows={rows} models={models} />
      <ProjectBreakdown rows={rows} projects={projects} />
      <GatewayComparison orvane={orvane} threads={threads} now={now} />
      <StatisticsNotes totals={totals} account={account} />
    </>
  );
}

/**
 * Marks the card as live while the totals say that something is running. Without runs the hint is
 * false and isn't shown.
 */
function WorkCard({ totals: { workMs, runs, running } }: { readonly totals: StatsTotals }) {
  const { t } = useLocale();
  return (
    <StatCard
      isLive={running}
      label={t("panel.stats.totalWork")}
      value={formatDuration(workMs)}
      hint={runs > 0 && formatRuns(runs)}
    />
  );
}

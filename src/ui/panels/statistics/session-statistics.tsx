/*
 * Shows the statistics of the current session, which is a single task, a comparison of models or
 * nothing yet. The entry component picks one of the three from the data. Both the task and the
 * comparison turn their threads into rows over all time and feed the same totals, summary and
 * notes. A task also shows details that the rows don't hold, such as its messages, subagents and
 * latest runs.
 */
import { formatLocaleNumber } from "../../../shared/texts/numbers.ts";
import { formatDuration, formatShortDateTime } from "../../../shared/texts/times.ts";
import type { StatsLogEntry } from "../../../shared/threads/statistics.ts";
import type { SubagentRecord, ThreadState, ThreadSummary } from "../../../shared/threads/thread.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { keptRunFiles } from "../details/kept-run-files.ts";
import { BudgetMeter } from "../usage/budget-meter.tsx";
import { StatPair, StatPairs } from "../usage/stat-pairs.tsx";
import { ModelBreakdown, TaskRanking } from "./breakdowns.tsx";
import { Section, SpendRow, StatCard, StatCards } from "./building-blocks.tsx";
import { sumTotals, threadRows } from "./range-figures.ts";
import { modelName, type StatisticsData } from "./statistics-data.ts";
import styles from "./statistics-dialog.module.css";
import { formatCost, formatRequests, formatTokensUsed, formatUsage, timeAgo } from "./statistics-metrics.ts";
import { StatisticsNotes } from "./statistics-notes.tsx";
import { SummaryPairs } from "./summary-pairs.tsx";

const mostRecentRuns = 6;

interface SessionProps {
  readonly data: StatisticsData;
  onOpenThread(threadId: string): void;
}

/** The task or comparison of the session tab, over all its time. */
export function SessionStatistics(props: SessionProps) {
  const { data } = props;
  // A task is the first thread of the session. The list may be empty, which leaves `summary`
  // undefined and leads to the empty state below.
  const [summary] = data.threads.session;
  // Has to be checked first, because a comparison uses the whole list of threads and doesn't need
  // `data.task`.
  if (data.isComparison) return <ComparisonStatistics {...props} />;
  return summary && data.task ? (
    <TaskStatistics data={data} summary={summary} task={data.task} />
  ) : (
    <NoSession />
  );
}

function NoSession() {
  const { t } = useLocale();
  // The null character stands in for the tab's name, so that the translated sentence can be split
  // there and the name set in bold. This leaves the word order to each translation. If a
  // translation has no such place, `after` is undefined and the sentence is shown without the bold
  // name.
  const [before, after] = t("panel.stats.emptySession", { projectTab: "\0" }).split("\0");
  return (
    <p className={styles.empty}>
      {before}
      {after !== undefined && <strong>{t("panel.stats.scopeProject")}</strong>}
      {after}
    </p>
  );
}

/**
 * Each thread of the session stands for one model, so the ranking labels its rows with model names
 * and the number of rows is the number of models.
 */
function ComparisonStatistics({ data: { threads, now, models, account }, onOpenThread }: SessionProps) {
  const { t } = useLocale();
  const rows = threadRows(threads.session, "all", now);
  const totals = sumTotals(rows);
  // The work time adds up the durations of all rows, so models that run side by side each count in
  // full. The hint tells the reader so.
  return (
    <>
      <StatCards>
        <StatCard
          isAccent
          label={t("panel.stats.totalCost")}
          value={formatCost(totals.costUsd)}
          hint={t("panel.stats.modelsCombinedHint", { count: rows.length })}
        />
        <StatCard
          isLive={totals.running}
          label={t("panel.stats.totalWork")}
          value={formatDuration(totals.workMs)}
          hint={t("panel.stats.sumOfModelDurations")}
        />
        <StatCard label={t("panel.stats.runsLabel")} value={formatLocaleNumber(totals.runs)} />
      </StatCards>
      <SummaryPairs rows={rows} models={models} />
      <TaskRanking
        rows={rows}
        heading={t("panel.stats.byModel")}
        nameOf={({ summary }) => modelName(summary.modelId, models)}
        onOpen={onOpenThread}
      />
      <StatisticsNotes totals={totals} account={account} />
    </>
  );
}

/**
 * The two describe the same task: `summary` carries the statistics and the budget, and `task`
 * carries the items and the subagents.
 */
interface TaskProps {
  readonly data: StatisticsData;
  readonly summary: ThreadSummary;
  readonly task: ThreadState;
}

function TaskStatistics({ data: { now, models, account }, summary, task }: TaskProps) {
  const { t } = useLocale();
  const { stats } = summary;
  const { items, subagents = [] } = task;
  // A list of one thread lets the task use the same totals and breakdowns as views with many
  // threads.
  const rows = threadRows([summary], "all", now);
  const totals = sumTotals(rows);
  const { costUsd, workMs, runs } = totals;
  // Counts the task's items of one kind, such as the user's messages or the tool calls, and
  // formats the number for display.
  const countOf = (wanted: string) => formatLocaleNumber(items.filter(({ kind }) => kind === wanted).length);
  // The averages need at least one run, since dividing by zero runs gives no usable number. A cost
  // of 6 over 3 runs gives 2 per run. For the notes, `approx` in the totals is replaced by 1 or 0
  // from the thread's own flag.
  return (
    <>
      <StatCards>
        <StatCard
          isAccent
          label={t("panel.usage.estimatedCost")}
          value={formatCost(costUsd)}
          hint={runs > 0 && t("panel.stats.avgPerRun", { value: formatCost(costUsd / runs) })}
        />
        <StatCard
          isLive={totals.running}
          label={t("panel.stats.workingTime")}
          value={formatDuration(workMs)}
          hint={runs > 0 && t("panel.stats.avgPerRun", { value: formatDuration(workMs / runs) })}
        />
        <StatCard
          label={t("panel.stats.started")}
          value={timeAgo(stats.createdAt, now)}
          hint={formatShortDateTime(stats.createdAt)}
        />
      </StatCards>
      <BudgetMeter cost={stats.costUsd} budget={summary.budgetUsd} />
      <StatPairs>
        <StatPair label={t("panel.stats.runsLabel")} value={formatLocaleNumber(runs)} />
        <StatPair label={t("panel.stats.messagesLabel")} value={countOf("user")} />
        <StatPair label={t("panel.stats.toolCallsLabel")} value={countOf("tool")} />
        <StatPair
          label={t("panel.stats.filesChangedLabel")}
          value={formatLocaleNumber(keptRunFiles(items).length)}
        />
        <StatPair label={t("panel.composerMenu.modelListAria")} value={modelName(summary.modelId, models)} />
      </StatPairs>
      <SummaryPairs rows={rows} models={models} />
      {subagents.length > 0 && <SubagentSpend subagents={subagents} totalCost={costUsd} />}
      <ModelBreakdown rows={rows} models={models} />
      {stats.log.length > 0 && <RecentRuns log={stats.log} />}
      <StatisticsNotes isOneTask totals={{ ...totals, approx: stats.approx ? 1 : 0 }} account={account} />
    </>
  );
}

/**
 * Splits the task's cost between the main agent and its subagents in the heading, and lists each
 * subagent below it.
 */
function SubagentSpend(props: { readonly subagents: readonly SubagentRecord[]; readonly totalCost: number }) {
  const { subagents, totalCost } = props;
  const { t } = useLocale();
  // Adds up one field over the subagents. A subagent without a value for it counts as 0.
  const sum = (name: "costUsd" | "requests" | "inputTokens" | "outputTokens") =>
    subagents.reduce((total, subagent) => total + (subagent[name] ?? 0), 0);
  // The main agent's cost is what remains of the total: 5 in all with 1.2 for subagents leaves
  // 3.8. The lower bound of 0 prevents a negative cost when the subagents add up to more than the
  // total.
  const summary = t("panel.stats.subagentSummary", {
    mainCost: formatCost(Math.max(totalCost - sum("costUsd"), 0)),
    subCost: formatCost(sum("costUsd")),
    requests: formatRequests(sum("requests")),
    tokens: formatTokensUsed(sum("inputTokens"), sum("outputTokens")),
  });
  // The rows get no `onOpen`, so they aren't buttons. The task is repeated as the title so that
  // its full text can be read on hover.
  return (
    <Section title={t("panel.stats.subagentSpend")} aside={summary}>
      {subagents.map(({ id, task, status, requests, inputTokens, outputTokens, costUsd }) => (
        <SpendRow
          key={id}
          name={task}
          title={task}
          details={`${t(`panel.subagent.status.${status}`)} · ${formatUsage(requests, inputTokens, outputTokens)}`}
          cost={costUsd}
        />
      ))}
    </Section>
  );
}

function RecentRuns({ log }: { readonly log: readonly StatsLogEntry[] }) {
  const { t } = useLocale();
  // The position is paired with each entry before slicing, so a run keeps its key when later ones
  // are appended. A log of 8 runs shows positions 7 down to 2, and a shorter log is shown whole.
  // Spreading makes a copy, so `reverse` doesn't touch the log.
  const newestFirst = [...log.entries()].slice(-mostRecentRuns).reverse();
  // An entry without a request count shows its duration alone. One with a count also shows its
  // usage, with absent token counts as 0.
  return (
    <Section title={t("panel.stats.recentRuns")}>
      {newestFirst.map(([position, { at, ms, cost, requests, input = 0, output = 0 }]) => (
        <SpendRow
          key={position}
          name={formatShortDateTime(at)}
          details={
            formatDuration(ms) + (requests === undefined ? "" : ` · ${formatUsage(requests, input, output)}`)
          }
          cost={cost}
        />
      ))}
    </Section>
  );
}

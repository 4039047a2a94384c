import { useState } from "react";
import type { PublicProject } from "../../../shared/settings/public-settings.ts";
import { formatLocaleNumber, formatTokens } from "../../../shared/texts/numbers.ts";
import { formatDuration } from "../../../shared/texts/times.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { Chips, Section, SpendRow, shareOfLargest } from "./building-blocks.tsx";
import {
  type RankKey,
  rankFigure,
  rankThreads,
  spendByModel,
  sumTotals,
  type ThreadRow,
} from "./range-figures.ts";
import { modelName } from "./statistics-data.ts";
import { formatRequests, formatUsage, taskRanks } from "./statistics-metrics.ts";
import type { RowsProps } from "./summary-pairs.tsx";

const mostModels = 8;
const mostTasks = 6;
const rankKeys = Object.keys(taskRanks) as RankKey[];

const usageTexts = (requests: number, input: number, output: number, cache: number) => ({
  requests: formatRequests(requests),
  input: formatTokens(input),
  output: formatTokens(output),
  cache: formatTokens(cache),
});

export function ModelBreakdown({ rows, models }: RowsProps) {
  const { t } = useLocale();
  const spends = spendByModel(rows);
  if (spends.length === 0) return null;
  const total = spends.reduce((sum, { cost }) => sum + cost, 0);
  const shareOf = shareOfLargest(spends.map(({ cost }) => cost));
  return (
    <Section title={t("panel.stats.byModel")}>
      {spends.slice(0, mostModels).map(({ model, cost, ms, requests, input, output, cache }) => {
        const name = modelName(model, models);
        const percent =
          total > 0 ? t("panel.stats.sharePercent", { pct: Math.round((cost / total) * 100) }) : "";
        const texts = {
          model: name,
          duration: formatDuration(ms),
          ...usageTexts(requests, input, output, cache),
        };
        return (
          <SpendRow
            key={model}
            name={name}
            details={formatUsage(requests, input, output) + percent}
            cost={cost}
            share={shareOf(cost)}
            title={t("panel.stats.modelRowTitle", texts)}
          />
        );
      })}
    </Section>
  );
}

interface TaskRankingProps {
  readonly rows: readonly ThreadRow[];
  /** With a fixed heading the tasks are ranked by cost only. */
  readonly heading?: string;
  nameOf(row: ThreadRow): string;
  onOpen(threadId: string): void;
}

export function TaskRanking({ rows, heading, nameOf, onOpen }: TaskRankingProps) {
  const { t } = useLocale();
  const [key, setKey] = useState<RankKey>("cost");
  const ranked = rankThreads(rows, key).slice(0, mostTasks);
  if (ranked.length === 0) return null;
  const shareOf = shareOfLargest(ranked.map((row) => rankFigure(row, key)));
  const sortSwitch = (
    <Chips
      label={t("panel.stats.sortByAria")}
      values={rankKeys}
      value={key}
      labelOf={(each) => taskRanks[each].label()}
      onChange={setKey}
    />
  );
  return (
    <Section title={heading ?? taskRanks[key].title()} control={!heading && sortSwitch}>
      {ranked.map((row) => (
        <SpendRow
          key={row.summary.id}
          name={nameOf(row)}
          title={row.summary.title}
          details={describeTask(row)}
          cost={row.period.cost}
          share={shareOf(rankFigure(row, key))}
          onOpen={() => onOpen(row.summary.id)}
        />
      ))}
    </Section>
  );
}

const describeTask = ({ period: { requests, input, output, ms }, lines }: ThreadRow) =>
  [
    requests > 0 && formatUsage(requests, input, output),
    lines > 0 && translate("panel.stats.lineCount", { count: lines, formatted: formatLocaleNumber(lines) }),
    formatDuration(ms),
  ]
    .filter(Boolean)
    .join(" · ");

interface ProjectBreakdownProps {
  readonly rows: readonly ThreadRow[];
  readonly projects: readonly PublicProject[];
}

export function ProjectBreakdown({ rows, projects }: ProjectBreakdownProps) {
  const { t } = useLocale();
  if (projects.length === 0) return null;
  const figures = projects
    .map(({ path, name }) => {
      const own = rows.filter(({ summary }) => summary.projectPath === path);
      return { path, name, count: own.length, ...sumTotals(own) };
    })
    .sort((one, other) => other.costUsd - one.costUsd || other.workMs - one.workMs);
  const shareOf = shareOfLargest(figures.map(({ costUsd }) => costUsd));
  return (
    <Section title={t("panel.stats.projectsHeading")}>
      {figures.map(
        ({ path, name, count, costUsd, workMs, requests, inputTokens, outputTokens, cacheReadTokens }) => (
          <SpendRow
            key={path}
            name={name}
            title={path}
            details={[
              t("panel.stats.taskCount", { count, formatted: formatLocaleNumber(count) }),
              formatUsage(requests, inputTokens, outputTokens),
              formatDuration(workMs),
            ].join(" · ")}
            detailsTitle={t(
              "panel.stats.projectRowTokensTitle",
              usageTexts(requests, inputTokens, outputTokens, cacheReadTokens),
            )}
            cost={costUsd}
            share={shareOf(costUsd)}
          />
        ),
      )}
    </Section>
  );
}

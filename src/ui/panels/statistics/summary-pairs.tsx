/*
 * Condenses a set of task rows into labelled pairs: requests, tokens, cache use, savings and cost
 * per line. All figures come from the same rows, so they cover the same tasks and range. Pairs
 * whose figure would be meaningless are left out or show a dash.
 */
import type { Model } from "../../../shared/account/models.ts";
import { formatLocaleNumber, formatTokens } from "../../../shared/texts/numbers.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { StatPair, StatPairs } from "../usage/stat-pairs.tsx";
import { cacheSavings, spendByModel, sumLines, sumTotals, type ThreadRow } from "./range-figures.ts";
import { formatCost } from "./statistics-metrics.ts";

/** Smaller amounts would be rounded to zero. */
const minSavingsUsd = 0.00005;

export interface RowsProps {
  readonly rows: readonly ThreadRow[];
  readonly models: readonly Model[];
}

export function SummaryPairs({ rows, models }: RowsProps) {
  const { t } = useLocale();
  const { costUsd, requests, inputTokens, outputTokens, cacheReadTokens } = sumTotals(rows);
  // Grouped by model first, because the saving depends on each model's own prices.
  const savings = cacheSavings(spendByModel(rows), models);
  const lines = sumLines(rows);
  // Cached tokens are not added, since they are treated as a part of the input, as the share below
  // shows.
  const allTokens = inputTokens + outputTokens;
  // 45,000 cached of 60,000 input tokens give 75. Without input it is 0, which avoids a division
  // by zero; a share under half a percent also rounds to 0, and then the value shows the tokens
  // alone.
  const pct = inputTokens > 0 ? Math.round((cacheReadTokens / inputTokens) * 100) : 0;
  const cached = formatTokens(cacheReadTokens);
  // Shows the short form, with the full number in the title.
  const tokenPair = (label: string, count: number) => (
    <StatPair
      label={label}
      value={formatTokens(count)}
      title={t("panel.common.tokenCount", { formatted: formatLocaleNumber(count) })}
    />
  );
  // Both ratios are guarded against zero: without requests a dash stands in, and without changed
  // lines both line pairs vanish. A cost of $1.50 for 300 lines gives $0.50 per 100.
  return (
    <StatPairs>
      <StatPair
        label={t("panel.stats.pairRequests")}
        value={formatLocaleNumber(requests)}
        title={t("panel.stats.pairRequestsTitle")}
      />
      {tokenPair(t("panel.stats.pairTotalTokens"), allTokens)}
      {tokenPair(t("panel.stats.pairInputTokens"), inputTokens)}
      {tokenPair(t("panel.stats.pairOutputTokens"), outputTokens)}
      <StatPair
        label={t("panel.usage.cached")}
        value={pct === 0 ? cached : t("panel.stats.cachedValueWithShare", { tokens: cached, pct })}
        title={t("panel.stats.cachedTitle", { tokens: formatLocaleNumber(cacheReadTokens), pct })}
      />
      <StatPair
        label={t("panel.stats.pairPerRequest")}
        value={requests > 0 ? formatTokens(Math.round(allTokens / requests)) : "—"}
        title={t("panel.stats.pairPerRequestTitle")}
      />
      {savings.usd > minSavingsUsd && (
        <StatPair
          label={t("panel.stats.pairCacheSavings")}
          value={`≈ ${formatCost(savings.usd)}`}
          title={
            savings.unpriced > 0
              ? t("panel.stats.cacheSavingsTitleUnpriced", { tokens: formatTokens(savings.unpriced) })
              : t("panel.stats.cacheSavingsTitle")
          }
        />
      )}
      {lines > 0 && (
        <>
          <StatPair
            label={t("panel.stats.pairLinesChanged")}
            value={formatLocaleNumber(lines)}
            title={t("panel.stats.pairLinesChangedTitle")}
          />
          <StatPair
            label={t("panel.stats.pairPer100Lines")}
            value={formatCost((costUsd / lines) * 100)}
            title={t("panel.stats.pairPer100LinesTitle")}
          />
        </>
      )}
    </StatPairs>
  );
}

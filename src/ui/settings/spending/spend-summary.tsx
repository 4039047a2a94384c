/*
 * Loads the threads once and derives two totals from them, for today and for this month, each
 * drawn as a meter against its limit. The limits come from the edited settings, so a changed limit
 * redraws the meters without loading the threads again. A limit of null removes the meter and
 * leaves the cost and the work time.
 */
import { formatMoney } from "../../../shared/account/money.ts";
import { formatDuration } from "../../../shared/texts/times.ts";
import { periodTotals, type StatsTotals } from "../../../shared/threads/period-statistics.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { levelOfPercent, Meter } from "../../base/usage/meter.tsx";
import { FinePrint } from "../lists/list-page.tsx";
import { useEdits } from "../settings-context.ts";
import { useQuery } from "../use-query.ts";
import styles from "./spend-summary.module.css";

/** What all tasks have cost today and this month, against the spending limits. */
export function SpendSummary() {
  const { t } = useLocale();
  const { dailyLimitUsd, monthlyLimitUsd } = useEdits(({ settings }) => settings);
  // Passed as it is, since an arrow function written here would be new on each render and make
  // `useQuery` load without end.
  const { value: threads } = useQuery(window.orvane.listThreads);
  if (!threads) return <FinePrint>{t("settings.spending.calculating")}</FinePrint>;
  // One instant for both periods, so that they agree even if midnight passes while rendering.
  const now = Date.now();
  return (
    <div className={styles.meters}>
      <SpendMeter
        label={t("settings.spending.today")}
        totals={periodTotals(threads, "today", now)}
        limitUsd={dailyLimitUsd}
      />
      <SpendMeter
        label={t("settings.spending.thisMonth")}
        totals={periodTotals(threads, "month", now)}
        limitUsd={monthlyLimitUsd}
      />
    </div>
  );
}

interface SpendMeterProps {
  readonly label: string;
  readonly totals: StatsTotals;
  /**
   * Null means that no limit is set, and must be ruled out before the division below.
   */
  readonly limitUsd: number | null;
}

/**
 * The level follows the share of the limit in percent: a cost of 3 against a limit of 12 gives 25.
 */
function SpendMeter({ label, totals: { costUsd, workMs }, limitUsd }: SpendMeterProps) {
  const { t } = useLocale();
  const settings = useEdits((state) => state.settings);
  const duration = formatDuration(workMs);
  return (
    <div className={styles.meter}>
      <div className={styles.head}>
        <span>{label}</span>
        <span>
          <strong>{formatMoney(costUsd, settings)}</strong>
          {limitUsd !== null && <span className={styles.limit}> / {formatMoney(limitUsd, settings)}</span>}
        </span>
      </div>
      {limitUsd !== null && (
        <Meter
          label={t("settings.spending.meterAria", { label })}
          value={costUsd}
          max={limitUsd}
          level={levelOfPercent((costUsd / limitUsd) * 100)}
        />
      )}
      <FinePrint>
        {t(`settings.spending.${limitUsd === null ? "workTimeNoLimit" : "workTime"}`, { duration })}
      </FinePrint>
    </div>
  );
}

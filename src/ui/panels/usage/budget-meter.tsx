/*
 * Shows a cost against a budget as two amounts and a bar, or a note when there is no budget.
 */
import { formatMoney } from "../../../shared/account/money.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreferences } from "../../base/state/preferences.ts";
import { levelOfPercent, Meter } from "../../base/usage/meter.tsx";
import styles from "../../base/usage/usage.module.css";

interface BudgetMeterProps {
  readonly cost: number | null;
  readonly budget: number | null;
}

/** How much of a task's budget is spent. */
export function BudgetMeter({ cost, budget }: BudgetMeterProps) {
  const { t } = useLocale();
  const preferences = usePreferences();
  // A budget of 0 takes this branch as well as null, which keeps the percentage below from
  // dividing by zero. A null cost counts as 0 for the bar. A cost of 1.5 on a budget of 6 gives
  // level 25; 9 on 6 gives 150, uncapped here.
  if (!budget) return <p className={styles.note}>{t("panel.usage.noBudgetCap")}</p>;
  return (
    <div className={styles.meter}>
      <div className={styles.head}>
        <span>{t("panel.usage.budgetLabel")}</span>
        <span className={styles.value}>
          {`${formatMoney(cost, preferences)} / ${formatMoney(budget, preferences)}`}
        </span>
      </div>
      <Meter
        label={t("panel.usage.budgetMeterAria")}
        value={cost ?? 0}
        max={budget}
        level={levelOfPercent(((cost ?? 0) / budget) * 100)}
      />
    </div>
  );
}

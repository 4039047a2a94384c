/*
 * Lists the caveats that apply to a set of totals, followed by a general note that is shown in
 * every case.
 */
import type { Account } from "../../../shared/account/account.ts";
import type { StatsTotals } from "../../../shared/threads/period-statistics.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { Note } from "./building-blocks.tsx";
import styles from "./statistics-dialog.module.css";

/**
 * Each entry holds a key of StatsTotals, the text for one task and the text for several. A caveat
 * appears only if its total is above zero, in this order; only the text for several is given the
 * count.
 */
const caveats = [
  ["ownSubscription", "panel.stats.notesOwnSubscriptionSession", "panel.stats.notesOwnSubscription"],
  ["untracked", "panel.stats.notesUntrackedSession", "panel.stats.notesUntrackedTasks"],
  ["approx", "panel.stats.notesApproxSession", "panel.stats.notesApproxTasks"],
] as const;

interface StatisticsNotesProps {
  readonly totals: StatsTotals;
  readonly account: Account | undefined;
  /**
   * When left out, the wording for several tasks is used.
   */
  readonly isOneTask?: boolean;
}

/** How far the figures can be trusted. */
export function StatisticsNotes({ totals, account, isOneTask }: StatisticsNotesProps) {
  const { t } = useLocale();
  return (
    <div className={styles.notes}>
      {caveats.map(
        ([figure, ofOneTask, ofTasks]) =>
          totals[figure] > 0 && (
            <Note key={figure}>{isOneTask ? t(ofOneTask) : t(ofTasks, { count: totals[figure] })}</Note>
          ),
      )}
      {account?.billingMode === "quota_then_wallet" && <Note>{t("panel.stats.notesIncludedQuota")}</Note>}
      <Note>{t("panel.stats.notesGeneral")}</Note>
    </div>
  );
}

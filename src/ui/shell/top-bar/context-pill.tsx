/*
 * Estimates how many tokens the shown thread takes up and draws that as a pill, as a percentage
 * where one is known and otherwise in thousands of tokens. The tooltip gives the exact figures,
 * and a click compacts the conversation.
 */
import { Spinner } from "../../base/controls/spinner.tsx";
import { estimateContextUse } from "../../base/format/context-use.ts";
import { formatContextSize } from "../../base/format/format-context-size.ts";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { activeThread } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./top-bar.module.css";

/** How full the model's context is; a click makes room. */
export function ContextPill() {
  const { t, bcp47 } = useLocale();
  const { conversation } = useWorkbench();
  const thread = useWorkbenchState(activeThread);
  const models = useWorkbenchState((state) => state.models);
  const compacting = useWorkbenchState((state) => state.compacting);
  if (!thread) return null;
  const model = models.find(({ id }) => id === thread.summary.modelId);
  // The model may be undefined here if its id is not in the list. Limit and percentage can come
  // back undefined too, and both texts below allow for that.
  const { usedTokens, limitTokens, percent, level } = estimateContextUse(
    thread.contextTokens,
    thread.items,
    model,
  );
  if (usedTokens <= 0) return null;

  const used = usedTokens.toLocaleString(bcp47);
  const describe = () => {
    if (limitTokens === undefined) return t("wb.app.contextOccupancyEstimate", { used });
    const texts = { used, limit: limitTokens.toLocaleString(bcp47), percent: percent ?? 0 };
    // An unknown capacity counts as 0 and so leads to the plain limit text. A capacity of
    // 1,000,000 over a limit of 200,000 is mentioned; one equal to the limit is not.
    const capacity = model?.capacity ?? 0;
    return capacity > limitTokens
      ? t("wb.app.contextOccupancyWithCapacity", { ...texts, capacity: formatContextSize(capacity) })
      : t("wb.app.contextOccupancyWithLimit", texts);
  };
  // Compacting needs an idle thread with at least two items, the same conditions as for the
  // compact-context command. Without a percentage, 12,400 tokens are shown as a count of 12.
  return (
    <button
      type="button"
      className={joinClasses(styles.pill, level === "high" && styles.warning)}
      title={describe()}
      disabled={thread.running || compacting || thread.items.length < 2}
      onClick={conversation.compact}
    >
      {compacting && <Spinner size={11} />}
      <span className={styles.pillLabel}>{t("wb.app.contextLabel")}</span>
      {percent === undefined
        ? t("wb.app.approxThousandsTokens", { count: Math.round(usedTokens / 1000) })
        : t("wb.app.percentValue", { percent })}
    </button>
  );
}

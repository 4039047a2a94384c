/*
 * Judges an ended run by the state of its thread and words the notification about it. The cost is
 * the difference between the thread's usage now and the usage noted before the start. The
 * notification is built from the recorded run alone, so it needs no thread.
 */
import type { ScheduleRun } from "../../../shared/settings/schedules.ts";
import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadState, ThreadUsage } from "../../../shared/threads/thread.ts";
import type { SystemNotice } from "../../core/system/notices.ts";

const maxNoteLength = 240;

export type RunResult = Pick<ScheduleRun, "outcome" | "note" | "costUsd">;

/** What became of a run, from its thread after the end. A deleted thread counts as stopped. */
export function runResultOf(thread: ThreadState | undefined, usageBefore?: ThreadUsage): RunResult {
  if (!thread) return { outcome: "stopped", note: undefined };
  const { budgetHit, items, ending = "stopped" } = thread;
  const costUsd = costSince(usageBefore, thread);
  // Checked before the ending, so a run that met its budget is reported as such however its thread
  // ended.
  if (budgetHit) return { outcome: "budget_hit", note: translate("core.scheduler.notes.budgetHit"), costUsd };
  if (ending === "done") return { outcome: ending, note: undefined, costUsd };
  // A dedicated thread also holds earlier runs, whose notices must not explain this one. Without a
  // user message the index is -1, and the slice takes all items.
  const ofRun = items.slice(items.findLastIndex(({ kind }) => kind === "user") + 1);
  const notices = ofRun.filter((item) => item.kind === "notice");
  // A stop is explained by the last notice of any tone, other endings by the last error.
  const notice = notices.findLast(({ tone }) => ending === "stopped" || tone === "error");
  return { outcome: ending, note: notice?.text.slice(0, maxNoteLength), costUsd };
}

/** Models without a price and local agents leave the thread's cost unchanged, which must not read as a free run. */
function costSince(
  before: ThreadUsage | undefined,
  { usage: now, summary }: Pick<ThreadState, "usage" | "summary">,
): number | null {
  if (now.estimatedCost === null) return null;
  // A total that went from 0.25 to 1.00 gives 0.75. A missing snapshot counts as 0.
  const costUsd = Math.max(0, now.estimatedCost - (before?.estimatedCost ?? 0));
  const hasUnpriced = (now.unpricedRequests ?? 0) > (before?.unpricedRequests ?? 0);
  // A cost above zero is kept even if some requests had no price.
  return costUsd === 0 && (hasUnpriced || isLocalAgent(summary.modelId)) ? null : costUsd;
}

/** The notification for a finished run. Whoever stopped a run needs none. */
export function noticeOfResult(
  name: string,
  { outcome, note, threadId = "" }: ScheduleRun,
): SystemNotice | undefined {
  const notice = (
    kind: SystemNotice["kind"],
    title: "done" | "failed" | "budgetHit" | "skipped",
    body: string,
  ) => ({
    kind,
    threadId,
    title: translate(`core.scheduler.notify.${title}Title`),
    body,
  });
  const withNote = note ? `${name}: ${note}` : name;
  switch (outcome) {
    case "done":
      return notice("done", "done", name);
    case "error":
      return notice("failed", "failed", withNote);
    case "budget_hit":
      return notice("budget", "budgetHit", translate("core.scheduler.notify.budgetHitBody", { name }));
    case "skipped_allowance":
      return notice("budget", "skipped", withNote);
    // Also reached by skipped_missed, which stays in the history without a notification.
    default:
      return undefined;
  }
}

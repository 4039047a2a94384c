/*
 * Puts into words what the agent is doing and how long it has been at it. A pending approval
 * outranks a running tool, and without either the agent counts as thinking.
 */
import { memoize } from "../../../shared/memoize.ts";
import { bcp47Tag, translate } from "../../../shared/texts/translate.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { describeToolCall } from "../tools/describe-tool-call.ts";

/** What the agent does at this moment. */
export function workingLabel(
  items: readonly ThreadItem[],
  hasApprovals: boolean,
  root: string | undefined,
): string {
  if (hasApprovals) return translate("panel.thread.waitingForYourApproval");
  // Notices and hooks may arrive while a tool runs and must not hide it.
  const newest = items.findLast(({ kind }) => kind !== "notice" && kind !== "hook");
  return newest?.kind === "tool" && newest.status === "running"
    ? describeToolCall(newest, root).active
    : translate("panel.thread.thinking");
}

/**
 * Keeps one formatter per language tag, as building one is costly.
 */
const unitFormat = (unit: "second" | "minute") =>
  memoize((tag: string) => new Intl.NumberFormat(tag, { style: "unit", unit, unitDisplay: "short" }));
const secondFormat = unitFormat("second");
const minuteFormat = unitFormat("minute");

export function formatElapsedSeconds(seconds: number | null): string {
  if (seconds === null) return "";
  const tag = bcp47Tag();
  const rest = secondFormat(tag).format(seconds % 60);
  // In English, 75 gives "1 min 15 sec". There are no hours: 3600 gives 60 minutes.
  return seconds < 60 ? rest : `${minuteFormat(tag).format(Math.floor(seconds / 60))} ${rest}`;
}

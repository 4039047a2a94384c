/*
 * Turns a start request into an idle thread without items and hands it to the records, which give
 * back the live thread. Nothing runs yet; starting the agent is up to the caller.
 */
import { randomUUID } from "node:crypto";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { StartThreadRequest } from "../../../shared/threads/requests.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { emptyThreadStats } from "../../../shared/threads/thread-statistics.ts";
import type { LiveThread } from "../live-thread.ts";
import type { ThreadRecords } from "./thread-records.ts";

/** What sets the thread apart from others of its project. */
export type Placement = Pick<Partial<ThreadSummary>, "cwd" | "worktree" | "raceGroup">;

/**
 * Without a placement the thread works in the remote path if there is one, otherwise in the
 * project folder.
 */
export function createThread(
  threads: ThreadRecords,
  { prompt, projectPath, noFolder, remote, modelId, mode, effort, budgetUsd }: StartThreadRequest,
  { cwd = remote?.path ?? projectPath, worktree, raceGroup }: Placement = {},
): LiveThread {
  const now = Date.now();
  const summary: ThreadSummary = {
    id: randomUUID(),
    title: titleFromPrompt(prompt),
    projectPath,
    noFolder: noFolder || undefined,
    remote: remote && { connectionId: remote.connectionId, path: remote.path },
    cwd,
    worktree,
    raceGroup,
    modelId,
    lastMode: mode,
    effort,
    budgetUsd,
    updatedAt: now,
    stats: emptyThreadStats(now),
  };
  const usage = { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, estimatedCost: 0 };
  return threads.add({ summary, items: [], usage, plan: [], running: false }, mode);
}

export function titleFromPrompt(prompt: string): string {
  // Trimming first skips leading blank lines. A prompt of white space only falls back to the
  // translated default title.
  const line = prompt.trim().split("\n", 1)[0]?.trim() || translate("wb.sidebar.newTask");
  // Sixty characters stay whole; 61 become at most 57 and an ellipsis.
  return line.length > 60 ? `${firstPart(line, 57)}…` : line;
}

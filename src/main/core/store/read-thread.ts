import { isRecord } from "../../../shared/is-record.ts";
import { closeOpenRun } from "../../../shared/threads/run-statistics.ts";
import type { ThreadStats } from "../../../shared/threads/statistics.ts";
import type { ThreadState, ThreadSummary, ThreadUsage } from "../../../shared/threads/thread.ts";
import { syncThreadStats } from "../../../shared/threads/thread-statistics.ts";
import { readThreadItems } from "./read-thread-items.ts";

const noUsage: ThreadUsage = { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, estimatedCost: 0 };

/** A thread as its file holds it, with what older ones lack. No thread runs when it has just been read. */
export function readThread(stored: unknown): ThreadState | undefined {
  const summary = isRecord(stored) && readStoredSummary(stored.summary);
  if (!summary) return undefined;
  const thread = {
    ...stored,
    summary,
    items: readThreadItems(stored.items),
    usage: isRecord(stored.usage) ? { ...noUsage, ...stored.usage } : noUsage,
    plan: list(stored.plan),
    queue: list(stored.queue),
    sessionId: typeof stored.sessionId === "string" ? stored.sessionId : summary.id,
    running: false,
  } as Omit<ThreadState, "summary"> & { readonly summary: StoredSummary };
  return { ...thread, summary: { ...summary, stats: syncThreadStats(thread) } };
}

/** Returns undefined if the summary alone is not enough, as in files from before there were statistics. */
export function readThreadSummary(stored: unknown): ThreadSummary | undefined {
  const summary = readStoredSummary(stored);
  return summary?.stats && { ...summary, stats: summary.stats };
}

type StoredSummary = Omit<ThreadSummary, "stats"> & { readonly stats?: ThreadStats };

function readStoredSummary(stored: unknown): StoredSummary | undefined {
  if (!isRecord(stored) || typeof stored.id !== "string" || stored.id === "") return undefined;
  const text = (value: unknown) => (typeof value === "string" ? value : "");
  const projectPath = text(stored.projectPath);
  const modelId = text(stored.modelId);
  const updatedAt = typeof stored.updatedAt === "number" ? stored.updatedAt : 0;
  return {
    ...stored,
    id: stored.id,
    title: text(stored.title),
    projectPath,
    cwd: text(stored.cwd) || projectPath,
    modelId,
    budgetUsd: typeof stored.budgetUsd === "number" ? stored.budgetUsd : null,
    updatedAt,
    stats: readStats(stored.stats, modelId, updatedAt),
  };
}

function readStats(stored: unknown, modelId: string, updatedAt: number): ThreadStats | undefined {
  if (!isRecord(stored) || typeof stored.createdAt !== "number" || !Array.isArray(stored.log))
    return undefined;
  // A run that a crash has cut off cost money, too: spending limits count the entries of the log.
  return closeOpenRun(stored as unknown as ThreadStats, modelId, updatedAt);
}

const list = <Entry>(value: unknown): readonly Entry[] =>
  (Array.isArray(value) ? value.filter(isRecord) : []) as unknown as readonly Entry[];

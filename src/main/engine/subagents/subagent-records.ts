/*
 * Keeps the records of a thread's sub-agents in the thread's own state, replacing the list through
 * thread.change and leaving the old records untouched. A record begins as running with zero
 * counts, usage events then update it by id, and the end writes its outcome. Usage is booked both
 * on the record and on the thread's total before the limits look at the thread.
 */
import type { AgentEvent, UsageEvent } from "../../../agent/events.ts";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import type { SubagentRecord } from "../../../shared/threads/thread.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { endToolCall } from "../runs/run-events.ts";
import { addUsage, costOfRequest } from "../usage/add-usage.ts";

export function addSubagent(thread: LiveThread, id: string, task: string): void {
  const record: SubagentRecord = {
    id,
    task: firstPart(task, 240),
    status: "running",
    startedAt: Date.now(),
    inputTokens: 0,
    outputTokens: 0,
    cacheReadTokens: 0,
    requests: 0,
    costUsd: 0,
    currentSession: true,
  };
  thread.change({ subagents: [...(thread.state.subagents ?? []), record] });
}

export function endSubagent(
  thread: LiveThread,
  id: string,
  { status, result, error }: Pick<SubagentRecord, "status" | "result" | "error">,
): void {
  // An empty result is stored as undefined, while an empty error stays an empty string.
  changeSubagent(thread, id, () => ({
    status,
    finishedAt: Date.now(),
    result: result ? firstPart(result, 4_000) : undefined,
    error: error && firstPart(error, 1_000),
  }));
}

function changeSubagent(
  thread: LiveThread,
  id: string,
  change: (record: SubagentRecord) => Partial<SubagentRecord>,
): void {
  // An id that matches no record leaves the records as they are.
  const subagents = thread.state.subagents?.map((record) =>
    record.id === id ? { ...record, ...change(record) } : record,
  );
  thread.change({ subagents });
}

export interface SubagentEvents {
  show(event: AgentEvent): void;
  /** To be called at the sub-agent's end: one that was stopped leaves its tool calls open. */
  close(): void;
}

/** Counts what a sub-agent uses, and keeps those of its tool calls up to date that the thread shows. */
export function followSubagent(context: EngineContext, thread: LiveThread, id: string): SubagentEvents {
  const openCalls = new Set<string>();
  return {
    show(event) {
      if (event.type === "usage") countUsage(context, thread, id, event);
      if (event.type === "content_start" && event.contentType === "tool") openCalls.add(event.toolCallId);
      if (event.type === "content_end" && event.contentType === "tool") {
        openCalls.delete(event.toolCallId);
        endToolCall(context, thread, event);
      }
    },
    close() {
      // Calls that already ended are skipped, so a finished tool keeps its status.
      for (const callId of openCalls) {
        const status = thread.find("tool", callId)?.status;
        if (status === "running" || status === "awaiting") {
          thread.changeItem("tool", callId, { status: "error" });
        }
      }
    },
  };
}

function countUsage(
  { models, limits }: EngineContext,
  thread: LiveThread,
  id: string,
  event: UsageEvent,
): void {
  const cost = costOfRequest(event, thread.summary.modelId, models());
  // The tokens arrive as running totals and replace the old numbers, whereas requests and cost are
  // added up here. Two requests of 1,000 input tokens give requests 2 and inputTokens 2,000. Once
  // a cost is null, the record's cost stays null.
  changeSubagent(thread, id, ({ requests, costUsd }) => ({
    requests: requests + 1,
    inputTokens: event.totalInputTokens,
    outputTokens: event.totalOutputTokens,
    cacheReadTokens: event.totalCacheReadTokens,
    costUsd: cost === null || costUsd === null ? null : costUsd + cost,
  }));
  thread.change({ usage: addUsage(thread.state.usage, event, cost) });
  // Comes last because enforce gets only the thread, whose usage must already include this
  // request.
  limits.enforce(thread);
}

/*
 * Works out the final state of a run as new values and leaves storing them to the caller. Items
 * and sub-agents that had already ended keep their status and times.
 */
import type { ThreadState } from "../../../shared/threads/thread.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

/** Closes every streaming or running item of a run whose agent has stopped. */
export function closeRun(
  { items, subagents }: ThreadState,
  itemId: string | undefined,
  endedAt: number,
): Pick<ThreadState, "items" | "subagents" | "finishedAt"> {
  return {
    items: items.map((item) => closeItem(item, itemId, endedAt)),
    subagents: subagents?.map((agent) =>
      agent.status === "running" ? { ...agent, status: "stopped", finishedAt: endedAt } : agent,
    ),
    finishedAt: endedAt,
  };
}

function closeItem(item: ThreadItem, runItemId: string | undefined, endedAt: number): ThreadItem {
  switch (item.kind) {
    case "user":
      // Only the message that began this run gets the end time, and one already set is kept.
      return item.id === runItemId && item.endedAt === undefined ? { ...item, endedAt } : item;
    case "assistant":
      return item.streaming ? { ...item, streaming: false } : item;
    case "tool":
      // A call still waiting for approval can't be answered any more, so it ends as an error too.
      return item.status === "running" || item.status === "awaiting" ? { ...item, status: "error" } : item;
    default:
      return item;
  }
}

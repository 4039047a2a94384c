import { isDeepStrictEqual } from "node:util";
import type { CompactionRequest } from "./agent.ts";
import { callHook } from "./call-hook.ts";
import type { HistoryMessage } from "./history.ts";
import type { Turn } from "./turn.ts";

/** A request may fill this share of the context. The rest is for the answer and what its tools bring in. */
const triggerShare = 0.8;

/**
 * Compacts the history before it outgrows the model's context, and once more after a request is rejected as
 * too long.
 */
export function compaction(turn: Turn, instructions: readonly HistoryMessage[]) {
  const { agent, conversation } = turn;
  const triggerTokens = Math.floor(
    (agent.connection.contextTokens ?? Number.POSITIVE_INFINITY) * triggerShare,
  );
  let nextAt = triggerTokens;

  async function compact(mode: CompactionRequest["mode"]): Promise<boolean> {
    const before = conversation.messages;
    const budget = { request: { inputTokens: conversation.estimatedSize, triggerTokens } };
    const request = { mode, budget, messages: before, instructions, abortSignal: turn.signal };
    const messages = (await callHook(turn, () => agent.compact?.(request)))?.messages;
    if (!messages || isSame(messages, before)) return false;
    await conversation.replace(messages);
    return true;
  }

  return {
    async beforeRequest(): Promise<void> {
      if (conversation.estimatedSize < nextAt) return;
      await compact("auto");
      // Otherwise a history that can't shrink would be compacted again on every request.
      nextAt = Math.max(triggerTokens, conversation.estimatedSize * 1.1);
    },
    /** Returns whether a retry makes sense. */
    afterRefusal: () => compact("overflow_recovery"),
  };
}

function isSame(one: readonly HistoryMessage[], other: readonly HistoryMessage[]): boolean {
  return (
    one.length === other.length &&
    one.every((message, index) => message === other[index] || isDeepStrictEqual(message, other[index]))
  );
}

import { isDeepStrictEqual } from "node:util";
import type { CompactionRequest } from "./agent.ts";
import { callHook } from "./call-hook.ts";
import type { HistoryMessage } from "./history.ts";
import type { Turn } from "./turn.ts";

/** A request may fill this share of the context. The rest is for the answer and what its tools bring in. */
const triggerShare = 0.8;

/** Has the history shortened before it outgrows the model, and once for a request that already has. */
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
      // What can't be made smaller would otherwise be tried again with each request.
      nextAt = Math.max(triggerTokens, conversation.estimatedSize * 1.1);
    },
    /** Answers whether another try makes sense. */
    afterRefusal: () => compact("overflow_recovery"),
  };
}

function isSame(one: readonly HistoryMessage[], other: readonly HistoryMessage[]): boolean {
  return (
    one.length === other.length &&
    one.every((message, index) => message === other[index] || isDeepStrictEqual(message, other[index]))
  );
}

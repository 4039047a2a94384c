import { randomUUID } from "node:crypto";
import { translate } from "../shared/texts/translate.ts";
import type { ToolCall } from "./agent.ts";
import { AnswerEvents } from "./answer-events.ts";
import { callHook } from "./call-hook.ts";
import { chatRequestWriter, type Echo } from "./chat-request.ts";
import { compaction } from "./compaction.ts";
import type { NoticeEvent } from "./events.ts";
import type { HistoryBlock, HistoryMessage } from "./history.ts";
import type { ModelAnswer, RequestedCall, TokenCounts } from "./model-answer.ts";
import { ModelRequestError } from "./model-request-error.ts";
import { streamCompletion } from "./stream-completion.ts";
import type { Turn } from "./turn.ts";

/** A tool call as the model wants it. One with a problem can't be carried out. */
export interface WantedCall extends ToolCall {
  readonly problem?: string;
}

/**
 * Makes the model requests of one turn. Each appends the answer to the conversation (also the partial answer
 * of a failed request) and returns the tool calls that the model wants.
 */
export function modelRequests(
  turn: Turn,
  instructions: readonly HistoryMessage[],
): () => Promise<readonly WantedCall[]> {
  const { agent, conversation, signal } = turn;
  const echoes = new Map<string, Echo>();
  const writeRequest = chatRequestWriter(agent, echoes);
  const reportUsage = usageReporter(turn);
  const { beforeRequest, afterRefusal } = compaction(turn, instructions);
  let hasActed = false;

  async function request(): Promise<readonly WantedCall[]> {
    const { messages, estimatedSize } = conversation;
    const messageCount = messages.length;
    const changed = await callHook(turn, () => agent.hooks?.beforeModel?.({ messages }));
    const body = await writeRequest(changed?.messages ?? messages);
    signal.throwIfAborted();

    const events = new AnswerEvents(turn.emit);
    let answer: ModelAnswer | undefined;
    let calls: readonly WantedCall[] = [];
    try {
      answer = await streamCompletion(agent.connection, body, events, signal);
      calls = answer.toolCalls.map(wantedCall);
      for (const [index, { toolCallId }] of calls.entries()) {
        echoes.set(toolCallId, {
          ofMessage: answer.providerFields,
          ofCall: answer.toolCalls[index]?.providerFields,
        });
      }
    } finally {
      events.end();
      const blocks: HistoryBlock[] = [...events.texts, ...calls.map(toolUse)];
      if (blocks.length > 0) await conversation.append({ role: "assistant", content: blocks });
      const outputTokens = conversation.estimatedSize - estimatedSize;
      if (answer?.usage) conversation.recordSize(answer.usage.inputTokens, messageCount);
      // The gateway reported no usage, but the answer still cost tokens, so they are estimated.
      const estimate = { inputTokens: estimatedSize, outputTokens, cacheReadTokens: 0 };
      if (answer || blocks.length > 0) reportUsage(answer?.usage ?? estimate, answer?.modelId);
    }
    const cut = calls.length === 0 ? noticeOfCut(answer.finishReason) : undefined;
    if (cut) turn.emit(cut);
    else if (calls.length === 0 && events.texts.length === 0) {
      // After its tool calls a model may have nothing left to say; the work is done then.
      const message = translate("core.engine.errors.emptyAnswer");
      if (!hasActed) throw new ModelRequestError(message);
      turn.emit({ type: "notice", message, reason: "empty_answer" });
    }
    hasActed = true;
    return calls;
  }

  return async () => {
    await beforeRequest();
    try {
      return await request();
    } catch (error) {
      if (!(error instanceof ModelRequestError) || !error.isTooLong || !(await afterRefusal())) throw error;
      return request();
    }
  };
}

function usageReporter(turn: Turn) {
  let totals: TokenCounts = { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0 };
  return (usage: TokenCounts, modelId?: string) => {
    totals = {
      inputTokens: totals.inputTokens + usage.inputTokens,
      outputTokens: totals.outputTokens + usage.outputTokens,
      cacheReadTokens: totals.cacheReadTokens + usage.cacheReadTokens,
    };
    turn.emit({
      type: "usage",
      ...usage,
      totalInputTokens: totals.inputTokens,
      totalOutputTokens: totals.outputTokens,
      totalCacheReadTokens: totals.cacheReadTokens,
      modelId,
    });
  };
}

/** Models number their calls anew in each answer, so the ids are ours. Some providers take at most 40 characters. */
function wantedCall(call: RequestedCall): WantedCall {
  const toolCallId = `call_${randomUUID().replaceAll("-", "")}`;
  // An invalid tool name in the history would make the provider reject every later request.
  const toolName = call.name.replace(/[^\w-]/g, "_").slice(0, 64) || "unnamed";
  const wanted = { toolCallId, toolName };
  try {
    const input: unknown = JSON.parse(call.arguments || "{}");
    if (typeof input === "object" && input !== null) return { ...wanted, input };
  } catch {
    // Not JSON: this is reported to the model like any other invalid call.
  }
  const problem = `The arguments are not a complete JSON object: ${call.arguments.slice(-200)}`;
  return { ...wanted, input: {}, problem };
}

function toolUse({ toolCallId, toolName, input }: WantedCall): HistoryBlock {
  return { type: "tool_use", id: toolCallId, name: toolName, input };
}

function noticeOfCut(finishReason: string | undefined): NoticeEvent | undefined {
  if (finishReason === "length") {
    const message = "The model reached the limit of one answer and stopped there.";
    return { type: "notice", message, reason: "output_limit" };
  }
  if (finishReason === "content_filter") {
    const message = "The provider's content filter ended the answer.";
    return { type: "notice", message, reason: "content_filter" };
  }
  return undefined;
}

/*
 * Shortens the message history that an agent at work sends to its model, and gives back the new
 * history, or undefined if nothing is to change. The older part becomes a model's summary or,
 * where that fails or the gateway has already refused the history, a digest made locally.
 * Instructions that fell away with the older part are then put back near the start. Only after
 * that are the thread's token count and its notice updated.
 */
import type { CompactedHistory, CompactionRequest } from "../../../agent/agent.ts";
import { type HistoryMessage, textOf, userMessage } from "../../../agent/history.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { AgentSession } from "../agent-session.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { stallLimits } from "../requests/stall-watchdog.ts";
import { repeatStandingTexts } from "../sessions/compose-prompt.ts";
import { estimateTokens } from "./estimate-tokens.ts";
import {
  applySummary,
  contentToText,
  digestOlder,
  digestRefused,
  findCut,
  toTranscript,
} from "./shorten-history.ts";
import { costText, summarize } from "./summarize.ts";

/** Shortens the history of an agent at work. The thread itself keeps everything that it shows. */
export async function compactSession(
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
  request: CompactionRequest,
): Promise<CompactedHistory | undefined> {
  const { mode, budget, messages } = request;
  const { inputTokens, triggerTokens } = budget.request;
  // Only "auto" can be turned down here: below the trigger, or when the cut is 0 and there is
  // nothing older to replace.
  if (mode === "auto" && (inputTokens < triggerTokens || findCut(messages) === 0)) return undefined;

  const shortened = await shorten(context, thread, request);
  const { notice } = shortened;
  // Compares identity, not content: the helpers hand back the very same array when they change
  // nothing, and then no notice may appear.
  if (shortened.shorter === messages) return undefined;
  const shorter = await withInstructions(context, thread, session, shortened.shorter, request.instructions);
  thread.change({
    contextTokens: estimateTokens(shorter.map(({ content }) => contentToText(content)).join("\n")),
  });
  thread.addNotice(notice);
  return { messages: shorter };
}

/** The current message is kept verbatim, and the standing rules that were cut are repeated at once. */
async function withInstructions(
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
  shorter: readonly HistoryMessage[],
  instructions: readonly HistoryMessage[],
): Promise<readonly HistoryMessage[]> {
  // Messages that survive the cut are the same objects, so `includes` finds them. A copied
  // instruction would count as cut off and be told twice.
  const cutOff = instructions.filter((message) => !shorter.includes(message));
  const stillTold = instructions.map(textOf).join("\n");
  // A standing text that an instruction already contains isn't sent a second time.
  const standing = (await repeatStandingTexts(context, thread, session)).filter(
    (text) => !stillTold.includes(text),
  );
  const rules = standing.length > 0 ? [userMessage(standing.join("\n\n"))] : [];
  // After a summary the order is: summary, standing rules, instructions that were cut, then the
  // kept messages.
  return shorter.toSpliced(1, 0, ...rules, ...cutOff);
}

async function shorten(
  context: EngineContext,
  thread: LiveThread,
  { mode, budget, messages, abortSignal }: CompactionRequest,
) {
  // No model is asked here; the history is digested and its long tool results are cut.
  if (mode === "overflow_recovery") {
    const notice = translate("core.engine.notices.compactedOverflow");
    return { shorter: digestRefused(messages, budget), notice };
  }
  try {
    const { text, costUsd } = await summarize(context, thread, toTranscript(messages), {
      signal: abortSignal,
      // As long as the agent waits for any other answer to begin.
      timeoutMs: stallLimits.headersMs,
    });
    const cost = costText(context, costUsd);
    return {
      shorter: applySummary(messages, text),
      notice: translate("core.engine.notices.compactedLong", { cost }),
    };
  } catch (error) {
    // A stopped run must end with its abort, not go on with a digest as if the summary had merely
    // failed.
    abortSignal.throwIfAborted();
    console.warn("A conversation was shortened without a model", error);
    return { shorter: digestOlder(messages), notice: translate("core.engine.notices.compactedLocal") };
  }
}

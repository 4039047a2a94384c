/*
 * Asks a model for a short summary of a conversation, records what that cost, and words the cost
 * for a notice. The checks run first, in the order access, limits, model and budget, and a failing
 * one ends the call before anything is sent. The answer is then recorded against the thread before
 * its text is checked, and the recorded usage also yields the cost returned with the summary.
 */
import { cheapestModel } from "../../../shared/account/cheapest-model.ts";
import { costUsd, formatMoney } from "../../../shared/account/money.ts";
import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { noAnswerError } from "../../core/gateway/ask-gateway.ts";
import { accessInUse } from "../../core/gateway/read-for-connection.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { type ChatQuestion, completeChat } from "../side-calls/complete-chat.ts";
import { costOfRequest } from "../usage/add-usage.ts";
import { recordSideCall } from "../usage/record-side-call.ts";
import { longestTranscript, shortenTranscript } from "./shorten-transcript.ts";

/** Summarise the conversation: goal, decisions, files, results of commands and tests, and open steps. */
const system =
  "Aşağıdaki kodlama ajanı konuşmasını bağlam sıkıştırma için özetle. Kullanıcının hedefini, alınan teknik kararları, değiştirilen/incelenen dosya yollarını, önemli komut/test sonuçlarını ve kalan açık adımları net maddelerle koru. Gereksiz tekrarları çıkar.";

export interface Summary {
  readonly text: string;
  /** Null for a model without a price. */
  readonly costUsd: number | null;
}

/** Has the thread's own model summarise the conversation. Rejects with a message for the person. */
export async function summarize(
  context: EngineContext,
  thread: LiveThread,
  transcript: string,
  { signal, timeoutMs }: Pick<ChatQuestion, "timeoutMs"> & { readonly signal: AbortSignal },
): Promise<Summary> {
  const { settings, limits, models } = context;
  const { modelId: ownModelId, budgetUsd } = thread.summary;
  const access = accessInUse(settings);
  if (!access) throw new Error(translate("core.engine.errors.noApiKey"));
  await limits.assertMayWork();
  // The gateway doesn't know the model of a local agent.
  const modelId = isLocalAgent(ownModelId) ? cheapestModel(models())?.id : ownModelId;
  // For a local agent this is also the case while the gateway's model list is still empty.
  if (!modelId) throw new Error(translate("core.engine.errors.noModel"));
  if (budgetUsd !== null) {
    // Reaching the budget is enough: with a budget of 5, a cost of 5 stops here while 4.99 goes
    // on, and this request may then exceed it. A missing cost counts as 0.
    if ((thread.state.usage.estimatedCost ?? 0) >= budgetUsd) {
      const budget = formatMoney(budgetUsd, settings.prefs());
      throw new Error(translate("core.engine.errors.budgetFull", { budget }));
    }
    const model = models().find(({ id }) => id === modelId);
    // Only null matters here, not the amount: the spending of a model without a price can't be
    // held against a budget. Threads without a budget skip this check.
    if (costUsd(model, 1, 1) === null) {
      throw new Error(translate("core.fixes.unpricedBlocked", { model: modelId }));
    }
  }
  // The catch handles only rejections; a refusal arrives as an ordinary answer and is dealt with
  // below.
  const answer = await completeChat(access, {
    modelId,
    system,
    prompt: shortenTranscript(transcript, longestTranscript),
    temperature: 0.2,
    maxTokens: 1200,
    timeoutMs,
    signal,
  }).catch((error: unknown) => {
    // Checked first because an aborted request rejects too, and would otherwise be reported as a
    // missing answer.
    if (signal.aborted) throw new Error(translate("core.engine.stoppedNote"), { cause: error });
    throw noAnswerError(error, access.gatewayUrl);
  });
  if (answer.kind === "refusal") {
    throw new Error(translate("core.engine.errors.compactionHttp", { status: answer.status }));
  }
  // The answer is paid for, whether or not it is usable.
  recordSideCall(context, thread, { ...answer, askedModelId: modelId });
  // An answer of nothing but whitespace counts as empty.
  const text = answer.text.trim();
  if (!text) throw new Error(translate("core.engine.errors.emptySummary"));
  return { text, costUsd: costOfRequest({ ...answer.usage, modelId: answer.modelId }, modelId, models()) };
}

/** For a notice. */
export function costText({ settings }: EngineContext, cost: number | null): string {
  return cost === null ? translate("core.fixes.priceUnknown") : formatMoney(cost, settings.prefs());
}

/*
 * Takes a single paid question from permission to bookkeeping. `beginSideWork` checks whether the
 * question is allowed and returns the access, thread and ignore patterns, and `askAndCount` needs
 * its result to send the question and record the cost. Failures are thrown as translated errors,
 * with wording that each caller supplies through its own set of text keys. The models are read
 * anew through `models()`, so a refreshed list takes effect at once.
 */
import { costUsd, formatMoney } from "../../../shared/account/money.ts";
import type { IgnorePatterns } from "../../../shared/projects/ignore-patterns.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { GatewayAccess } from "../../core/gateway/ask-gateway.ts";
import { accessInUse } from "../../core/gateway/read-for-connection.ts";
import { ignorePatternsFor } from "../../workspace/guard/paths/ignore-files.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { costOfRequest } from "../usage/add-usage.ts";
import { recordSideCall } from "../usage/record-side-call.ts";
import { type ChatAnswer, type ChatQuestion, completeChat } from "./complete-chat.ts";

export type SideCallContext = Pick<
  EngineContext,
  "settings" | "threads" | "models" | "refreshModels" | "limits" | "onRunEnd" | "instructions"
>;

/** A single question to a model about the changes in a folder, perhaps for a thread. */
export interface SideWork {
  readonly access: GatewayAccess;
  /** The cost counts towards its budget. */
  readonly thread?: LiveThread;
  /** What agents may not see in the folder. */
  readonly ignorePatterns: IgnorePatterns;
}

/**
 * These are keys and not finished texts, because the budget, detail or status is filled in only
 * when the error is thrown.
 */
export interface SideWorkTexts {
  readonly budgetFull: "core.engine.errors.budgetFullSuggestion" | "core.engine.errors.budgetFullReview";
  readonly failed: "core.engine.errors.commitSuggestionFailed" | "core.engine.errors.reviewFailed";
  readonly failedHttp: "core.engine.errors.commitSuggestionHttp" | "core.engine.errors.reviewHttp";
}

/** Rejects when connection, limits or the thread's budget allow no question. */
export async function beginSideWork(
  { settings, threads, limits }: SideCallContext,
  folder: string,
  threadId: string | undefined,
  { budgetFull }: SideWorkTexts,
): Promise<SideWork> {
  const access = accessInUse(settings);
  if (!access) throw new Error(translate("core.engine.errors.setupConnection"));
  await limits.assertMayWork();
  const thread =
    threadId === undefined ? undefined : await threads.loadIfThere(threadId, settings.prefs().mode);
  // Null means no budget. A budget that is exactly used up refuses too: with a budget of 5, a cost
  // of 5 is too much. A cost that isn't known yet counts as 0.
  const budgetUsd = thread?.summary.budgetUsd ?? null;
  if (thread && budgetUsd !== null && (thread.state.usage.estimatedCost ?? 0) >= budgetUsd) {
    throw new Error(translate(budgetFull, { budget: formatMoney(budgetUsd, settings.prefs()) }));
  }
  // An empty project path falls back to the folder as well, which `??` would not do.
  const project = thread?.summary.projectPath || folder;
  const ignorePatterns = await ignorePatternsFor(settings.prefs().orvaneIgnorePatterns, project, folder);
  return { access, thread, ignorePatterns };
}

export interface PaidAnswer extends ChatAnswer {
  /** Null for a model without a price. */
  readonly costUsd: number | null;
}

/** The cost is recorded before the answer is checked, since it is paid either way. */
export async function askAndCount(
  context: SideCallContext,
  { access, thread }: SideWork,
  question: Omit<ChatQuestion, "timeoutMs"> & { readonly leastTimeoutMs: number },
  { failed, failedHttp }: SideWorkTexts,
): Promise<PaidAnswer> {
  const { settings, models, onRunEnd } = context;
  const { modelId, leastTimeoutMs } = question;
  // The amount is of no interest here. One token each way is enough to learn whether the model has
  // a price, since the result is null without one.
  const hasPrice = costUsd(
    models().find(({ id }) => id === modelId),
    1,
    1,
  );
  // A cost that can't be worked out can't count towards a budget, so such a model is refused
  // before the request. Without a thread or a budget it may be used, and the cost stays null.
  if (thread && thread.summary.budgetUsd !== null && hasPrice === null) {
    throw new Error(translate("core.fixes.unpricedBlocked", { model: modelId }));
  }
  // The setting can lengthen the caller's minimum but not shorten it. With a minimum of 30,000 ms,
  // a setting of 10 seconds gives 30,000 and one of 60 seconds gives 60,000.
  const timeoutMs = Math.max(leastTimeoutMs, settings.prefs().requestTimeoutSec * 1000);
  // Only a request that failed altogether lands in this catch, and the first error is kept as the
  // cause. A refusal arrives as a value and is handled below.
  const answer = await completeChat(access, { ...question, timeoutMs }).catch((error: Error) => {
    throw new Error(translate(failed, { detail: error.message }), { cause: error });
  });
  // A refusal throws before the recording below, so it leaves no cost and doesn't reach
  // `onRunEnd`.
  if (answer.kind === "refusal") {
    const { status, detail } = answer;
    if (status === 401) throw new Error(translate("core.engine.errors.apiKeyInvalid"));
    throw new Error(detail ? translate(failed, { detail }) : translate(failedHttp, { status }));
  }
  // Both the model that answered and the one that was asked are handed over, because a model such
  // as "auto" may have no price while the one that answers for it does.
  const cost = costOfRequest({ ...answer.usage, modelId: answer.modelId }, modelId, models());
  recordSideCall(context, thread, { ...answer, askedModelId: modelId });
  onRunEnd({
    threadId: thread?.id,
    outcome: "done",
    modelId,
    race: false,
    requests: 1,
    costUsd: cost,
  });
  return { ...answer, costUsd: cost };
}

/** The listed models; without any the gateway is asked, and rejects with its own reason. */
export async function listedModels({ models, refreshModels }: SideCallContext) {
  if (models().length === 0) await refreshModels();
  return models();
}

/*
 * Has a cheap listed model word a commit message from the staged diff. The setting is checked
 * first, then connection, limits and budget, and then whether anything is staged, so a refusal on
 * any of these grounds costs nothing. The answer is freed of its fence and returned with its cost
 * and the model that was asked.
 */
import { cheapestModel } from "../../../shared/account/cheapest-model.ts";
import type { CommitSuggestion } from "../../../shared/projects/code-review.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { stagedDiffForMessage } from "../../workspace/git/staged-diff.ts";
import { askAndCount, beginSideWork, listedModels, type SideCallContext } from "./side-work.ts";

const texts = {
  budgetFull: "core.engine.errors.budgetFullSuggestion",
  failed: "core.engine.errors.commitSuggestionFailed",
  failedHttp: "core.engine.errors.commitSuggestionHttp",
} as const;

const system =
  "Write a concise, accurate git commit message for the staged diff below. Use Conventional Commits format (e.g. feat: ..., fix: ..., refactor: ...). Keep the first line under 72 characters. Output ONLY the commit message text without quotes, markdown fences, or explanations.";

export async function suggestCommitMessage(
  context: SideCallContext,
  folder: string,
  threadId?: string,
): Promise<CommitSuggestion> {
  const { commitMessageSuggestion, defaultModel } = context.settings.prefs();
  if (!commitMessageSuggestion) throw new Error(translate("core.engine.errors.commitSuggestionOff"));
  const work = await beginSideWork(context, folder, threadId, texts);
  // The ignore patterns come from `beginSideWork`, so the diff can't be read before it.
  const diff = await stagedDiffForMessage(folder, work.ignorePatterns);
  if (diff === "") throw new Error(translate("core.engine.errors.nothingStaged"));
  const modelId = cheapestModel(await listedModels(context), defaultModel)?.id;
  if (modelId === undefined) throw new Error(translate("core.engine.errors.noModel"));

  const question = {
    modelId,
    system,
    prompt: diff,
    temperature: 0.2,
    maxTokens: 220,
    leastTimeoutMs: 15_000,
  };
  // The cost is already recorded when this returns, so an empty message is refused below although
  // it was paid for.
  const { text, costUsd } = await askAndCount(context, work, question, texts);
  const message = withoutFence(text);
  // Checked after the fence is gone, since an answer of nothing but a fence holds no message
  // either.
  if (message === "") throw new Error(translate("core.engine.errors.emptyResponse"));
  return { message, modelId, costUsd };
}

/** Some models put a fence around whatever they answer. */
const withoutFence = (text: string): string =>
  text
    .trim()
    .replace(/^```[^\S\n]*\w*[^\S\n]*(?:\n|$)/, "")
    .replace(/\n?```$/, "")
    .trim();

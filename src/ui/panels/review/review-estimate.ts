import type { Model } from "../../../shared/account/models.ts";

const mostChars = 60_000;
const promptChars = 1_200;
const charsPerToken = 3.8;
const fewestTokens = 200;
const answerTokens = 700;

/** What a review of so many characters will cost, in US dollars; null when the model has no price. */
export function estimateReviewCost(chars: number, model: Model | undefined, extraChars = 0): number | null {
  const { inputPerMillion = null, outputPerMillion = null } = model ?? {};
  if (inputPerMillion === null && outputPerMillion === null) return null;
  const sent = Math.min(chars, mostChars) + extraChars + promptChars;
  const inputTokens = Math.max(fewestTokens, Math.ceil(sent / charsPerToken));
  return (inputTokens * (inputPerMillion ?? 0) + answerTokens * (outputPerMillion ?? 0)) / 1_000_000;
}

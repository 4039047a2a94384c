import type { Model } from "../../../shared/account/models.ts";
import type { ReviewFile } from "../../../shared/projects/changes.ts";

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

/** The size of the changes as a model would read them. */
export function countReviewChars(files: readonly ReviewFile[]): number {
  let chars = 0;
  for (const { path, hunks } of files) {
    chars += path.length;
    for (const { header, lines } of hunks) chars += header.length + lines.join("\n").length;
  }
  return chars;
}

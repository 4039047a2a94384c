/*
 * Turns the raw text of a failed run into a translated title and hint. The text loses its prefix
 * and then runs through an ordered table of patterns, where the first match names the error class
 * and that name selects the translations. A text that matches nothing becomes the title itself,
 * without a hint. The helpers that strip the prefix and cut a heading also serve noticeTexts.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { isImageRefusal } from "../../../shared/threads/image-refusal.ts";

export interface RunErrorInfo {
  readonly title: string;
  /** What the person can do. */
  readonly hint?: string;
}

type PlainError =
  | "stalled"
  | "modelPaused"
  | "modelBusy"
  | "noConnection"
  | "minuteLimit"
  | "tokenRequest"
  | "dailyQuota"
  | "rateLimit"
  | "projectBudget"
  | "imageInput"
  | "unpricedContent"
  | "unpricedOption"
  | "pricingUnavailable"
  | "modelUnavailable"
  | "insufficientBalance"
  | "invalidApiKey"
  | "contextExceeded"
  | "gatewayUnreachable";

/**
 * The two added classes have a title that repeats the number their pattern captures.
 */
type ErrorClass = PlainError | "tokenLimit" | "dailyLimit";

/**
 * Matches the number only where no letter or digit touches it: 429 is found in "HTTP 429" but not
 * in "4290". The \p classes need the u flag, which either() sets.
 */
const wholeNumber = (value: number) => `(?<![\\p{L}\\p{N}])${value}(?![\\p{L}\\p{N}])`;
const limitScope = (scope: string) => `"limit_scope":\\s*"${scope}"`;
/**
 * The patterns are joined without groups, so each must make sense as a complete alternative.
 */
const either = (...patterns: readonly string[]) => new RegExp(patterns.join("|"), "iu");

const isUsageLimitError = (text: string): boolean => /usage limit/i.test(text);

/** The first match wins: later patterns also match many texts of earlier ones. */
const tests: readonly (readonly [RegExp | ((text: string) => boolean), ErrorClass])[] = [
  [/no data from tavrino/i, "stalled"],
  [(text) => isModelUnavailable(text) && isUsageLimitError(text), "modelPaused"],
  [(text) => isModelUnavailable(text), "modelBusy"],
  [/no eligible connection/i, "noConnection"],
  [either("per-minute request limit", "too many requests per minute", limitScope("minute")), "minuteLimit"],
  [/daily token limit reached \(([\d.,]+) tokens/i, "tokenLimit"],
  [either("token_limit_exceeded", limitScope("tokens"), "of today's [\\d.,]+ remain"), "tokenRequest"],
  [/daily request limit reached \(([\d.,]+) requests/i, "dailyLimit"],
  [/daily plan quota exceeded/i, "dailyQuota"],
  [either("rate.?limit", "too many requests", wholeNumber(429)), "rateLimit"],
  [/project_budget_exceeded|project budget/i, "projectBudget"],
  [isImageRefusal, "imageInput"],
  [/unpriced_content_type|no verified wallet price/i, "unpricedContent"],
  [/unpriced_request_option/i, "unpricedOption"],
  [/pricing_unavailable/i, "pricingUnavailable"],
  [/model_not_available/i, "modelUnavailable"],
  [either("insufficient", "balance", "bakiye", wholeNumber(402), "payment required"), "insufficientBalance"],
  [either(wholeNumber(401), "unauthori[sz]ed", "invalid api key", "anahtar"), "invalidApiKey"],
  [/context|maximum.*tokens|too long/i, "contextExceeded"],
  [/fetch failed|econnrefused|enotfound|etimedout|timeout|network/i, "gatewayUnreachable"],
];

/**
 * Defined after the table that uses it, which works because the table calls it inside arrow
 * functions. Naming it there directly would throw while the module loads.
 */
const isModelUnavailable = (text: string) =>
  /model_temporarily_unavailable|model is temporarily unavailable/i.test(text);

/** Whatever failed a run, in the person's words. */
export function classifyRunError(text: string): RunErrorInfo {
  const message = withoutErrorPrefix(text).trim();
  for (const [test, kind] of tests) {
    // Brings both kinds of test to one form: a function that returns true gives an empty array,
    // which is truthy but has no captures.
    const found = typeof test === "function" ? test(message) && [] : test.exec(message);
    if (!found) continue;
    // For "Daily token limit reached (2,000,000 tokens)" this is "2,000,000"; for patterns without
    // a group it is empty, and the titles that get no limit ignore it.
    const limit = found[1] ?? "";
    return {
      title:
        kind === "tokenLimit" || kind === "dailyLimit"
          ? translate(`panel.thread.error.${kind}.title`, { limit })
          : translate(`panel.thread.error.${kind}.title`),
      hint: translate(`panel.thread.error.${kind}.hint`),
    };
  }
  return { title: message || translate("panel.thread.error.unexpected") };
}

/**
 * Removes one prefix at the very start, in upper or lower case; a second one behind it stays.
 */
export const withoutErrorPrefix = (text: string): string => text.replace(/^(?:Error|Hata):\s*/i, "");

const longestHeading = 140;

export function firstSentence(text: string): string {
  const line = text.replace(/\s+/g, " ").trim();
  // Takes the shortest run up to a mark that white space follows. A single sentence has nothing
  // behind its mark, so the whole line is used.
  const sentence = /^.*?[.!?](?=\s)/.exec(line)?.[0] ?? line;
  // Cuts to 139 characters, so that the heading has at most 140 with its ellipsis.
  return sentence.length > longestHeading ? `${sentence.slice(0, longestHeading - 1).trimEnd()}…` : sentence;
}

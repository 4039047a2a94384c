import { errorCode } from "../shared/errors.ts";

const longestMessage = 10_000;

/** A model request that failed. The message holds all that callers and people learn about it. */
export class ModelRequestError extends Error {
  override readonly name = "ModelRequestError";
  /** The conversation does not fit into the model's context. */
  readonly isTooLong: boolean;

  constructor(message: string, isTooLong = false) {
    super(message.slice(0, longestMessage));
    this.isTooLong = isTooLong;
  }
}

/**
 * Providers word this error differently. A match compacts the history permanently, so each pattern must
 * mention the input.
 */
const overflowWordings = [
  /context[ _-]?(?:length|window|size|limit)|model.s context/i,
  /\b(?:prompt|input|conversation|request)(?: is| was)? too (?:long|large)/i,
  /too many (?:total |input |text )*tokens(?!,| per)/i,
  /(?:input|prompt)[^\n]{0,80}exceeds?[^\n]{0,40}(?:maximum|limit)[^\n]{0,40}tokens/i,
  /maximum (?:prompt|input) length|exceeded model token limit|reduce the length of the messages/i,
];

export const isContextOverflow = (text: string) =>
  !/rate[ _-]?limit|per min/i.test(text) && overflowWordings.some((wording) => wording.test(text));

/** Platforms report a lost connection as a TypeError whose cause says more. */
export function describeNetworkFailure(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const cause = error.cause instanceof Error ? error.cause : undefined;
  const reason = cause?.message || errorCode(cause);
  if (!(error instanceof TypeError) || !reason) return error.message;
  return `${error.message === "terminated" ? interruptedAnswerText : error.message} (${reason})`;
}

export const interruptedAnswerText =
  "Network error: the connection to the gateway broke off before the answer was complete.";

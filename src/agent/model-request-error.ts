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

/** Each provider has its own words for it. */
export const saysTooLong = (text: string) =>
  /\bcontext|maximum[^\n]*tokens|too long|too many tokens/i.test(text);

/** Platforms report a lost connection as a TypeError whose cause says more. */
export function describeNetworkFailure(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const cause = error.cause instanceof Error ? error.cause : undefined;
  const reason = cause?.message || errorCode(cause);
  if (!(error instanceof TypeError) || !reason) return error.message;
  return `${error.message === "terminated" ? brokenOff : error.message} (${reason})`;
}

export const brokenOff =
  "Network error: the connection to the gateway broke off before the answer was complete.";

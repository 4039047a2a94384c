const longestBody = 10_000;

/** A model request that failed. The message holds all that callers and people learn about it. */
export class ModelRequestError extends Error {
  override readonly name = "ModelRequestError";
  /** The conversation does not fit into the model's context. */
  readonly isTooLong: boolean;

  constructor(message: string, status?: number) {
    super(message.slice(0, longestBody));
    const isAboutRequest = status === undefined || status === 400 || status === 413 || status === 422;
    this.isTooLong = status === 413 || (isAboutRequest && saysTooLong.test(this.message));
  }
}

// Each provider has its own words. Limits on tokens per day or minute must not match.
const saysTooLong =
  /context[_ -]?(length|window|size|limit)|(prompt|input|request|conversation|messages) (is|are|was|were) too (long|large)|too many (input|prompt) tokens/i;

/** Platforms report a lost connection as a TypeError whose cause says more. */
export function describeNetworkFailure(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const cause = error.cause instanceof Error ? error.cause : undefined;
  const reason = cause?.message || (cause as NodeJS.ErrnoException | undefined)?.code;
  if (!(error instanceof TypeError) || !reason) return error.message;
  return `${error.message === "terminated" ? brokenOff : error.message} (${reason})`;
}

export const brokenOff =
  "Network error: the connection to the gateway broke off before the answer was complete.";

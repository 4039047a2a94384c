import { setTimeout as wait } from "node:timers/promises";
import type { Preferences } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** The gateway's address, without slashes at its end, and a key for it. */
export interface GatewayAccess {
  readonly gatewayUrl: string;
  readonly apiKey: string;
}

export interface NetworkOptions {
  /** For each attempt, up to the last byte of the answer. */
  readonly timeoutMs: number;
  /** Attempts after the first one. */
  readonly retries: number;
}

export const networkOptions = ({
  requestTimeoutSec,
  requestRetries,
}: Pick<Preferences, "requestTimeoutSec" | "requestRetries">): NetworkOptions => ({
  timeoutMs: requestTimeoutSec * 1000,
  retries: requestRetries,
});

export interface GatewayAnswer {
  readonly status: number;
  readonly isOk: boolean;
  /** Undefined when it was no JSON. */
  readonly body: unknown;
}

/**
 * Sends a GET request to the gateway. Every response is returned, refusals included; if none arrives, it
 * throws a message for the person. Retries after a server error and after a network failure.
 */
export async function askGateway(
  { gatewayUrl, apiKey }: GatewayAccess,
  path: string,
  { timeoutMs, retries }: NetworkOptions,
): Promise<GatewayAnswer> {
  // No header can carry such a key, so it can't be valid.
  if (!/^[\x21-\x7e]+$/.test(apiKey)) return { status: 401, isOk: false, body: undefined };
  const headers = {
    Authorization: `Bearer ${apiKey}`,
    "X-Timezone": Intl.DateTimeFormat().resolvedOptions().timeZone,
  };
  for (let attempt = 0; ; attempt++) {
    const isLast = attempt >= retries;
    try {
      const signal = AbortSignal.timeout(timeoutMs);
      const answer = await readAnswer(await fetch(gatewayUrl + path, { headers, signal }));
      if (answer.status < 500 || isLast) return answer;
    } catch (error) {
      if (isLast) throw noAnswerError(error, gatewayUrl);
    }
    await wait(400 * (attempt + 1));
  }
}

/** The request's timeout also covers reading the body. */
export async function readAnswer(response: Response): Promise<GatewayAnswer> {
  const { status, ok: isOk } = response;
  const text = await response.text();
  try {
    return { status, isOk, body: JSON.parse(text) };
  } catch {
    return { status, isOk, body: undefined };
  }
}

/** Why no answer has arrived, in the person's words. */
export function noAnswerError(cause: unknown, url: string): Error {
  const isTimeout = cause instanceof DOMException && cause.name === "TimeoutError";
  const text = translate(`core.main.errors.${isTimeout ? "gatewayTimeout" : "gatewayUnreachable"}`, { url });
  return new Error(text, { cause });
}

/** Amounts may arrive as strings, to keep their precision. */
export function toNumber(value: unknown): number | null {
  if (typeof value !== "number" && (typeof value !== "string" || value.trim() === "")) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

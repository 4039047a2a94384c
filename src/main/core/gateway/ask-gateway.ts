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
 * Reads from the gateway. What it answers is a value, refusals included; only when no answer arrives, the
 * text for the person is thrown. Another attempt is made where it may help: after an error of the server,
 * and after none.
 */
export async function askGateway(
  { gatewayUrl, apiKey }: GatewayAccess,
  path: string,
  { timeoutMs, retries }: NetworkOptions,
): Promise<GatewayAnswer> {
  // No header can carry such a key, and so no gateway has given it out.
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

/** Also the time limit of the request holds until the body has been read. */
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

/** Amounts may arrive as texts, in which no digit is lost. */
export function toNumber(value: unknown): number | null {
  if (typeof value !== "number" && (typeof value !== "string" || value.trim() === "")) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

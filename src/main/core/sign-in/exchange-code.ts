/*
 * Posts the code and its verifier to the gateway and reduces the answer to a key and an account.
 * Since the body is untyped, each field is checked before use, and every failure ends as a
 * translated error.
 */
import { isRecord } from "../../../shared/is-record.ts";
import type { SignedInAccount } from "../../../shared/settings/settings-file.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { readAnswer } from "../gateway/ask-gateway.ts";

export interface SignedIn {
  readonly apiKey: string;
  readonly account: SignedInAccount;
}

/** Turns the browser's one-time code into a key. Throws a message for the person. */
export async function exchangeCode(
  gatewayUrl: string,
  { code, verifier }: { readonly code: string; readonly verifier: string },
  timeoutMs = 20_000,
): Promise<SignedIn> {
  const { isOk, body } = await sendCode(gatewayUrl, { code, verifier }, timeoutMs);
  // A body that is no record counts as empty, so it ends in the `exchangeFailed` message below.
  const answer = isRecord(body) ? body : {};
  if (isOk && typeof answer.key === "string" && answer.key !== "") {
    // Account details are optional: without them the sign-in still succeeds, with null for email
    // and name.
    const account = isRecord(answer.account) ? answer.account : {};
    return {
      apiKey: answer.key,
      account: { email: textOrNull(account.email), name: textOrNull(account.name) },
    };
  }
  const isRateLimited = answer.code === "desktop_rate_limited";
  throw new Error(translate(`core.signIn.errors.${isRateLimited ? "rateLimited" : "exchangeFailed"}`));
}

async function sendCode(gatewayUrl: string, proof: object, timeoutMs: number) {
  try {
    const response = await fetch(`${gatewayUrl}/api/auth/desktop/token`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(proof),
      signal: AbortSignal.timeout(timeoutMs),
    });
    // Awaited inside the `try`, so that a connection lost or timed out while the body is read is
    // also reported as `unreachable`.
    return await readAnswer(response);
  } catch (cause) {
    throw new Error(translate("core.signIn.errors.unreachable", { url: gatewayUrl }), { cause });
  }
}

const textOrNull = (value: unknown): string | null => (typeof value === "string" ? value : null);

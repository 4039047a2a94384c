import { isRecord } from "../../../shared/is-record.ts";
import { readAnswer } from "../gateway/ask-gateway.ts";

/** Whether people can make an account at this gateway; null when it doesn't say. */
export async function isSignUpOpen(givenAddress: string): Promise<boolean | null> {
  const address = givenAddress.trim().replace(/\/+$/, "");
  if (!/^https?:\/\/\S+$/.test(address)) return null;
  try {
    const response = await fetch(`${address}/api/v1/public/sign-in-methods`, {
      signal: AbortSignal.timeout(6_000),
    });
    const { isOk, body } = await readAnswer(response);
    return isOk && isRecord(body) && typeof body.signUp === "boolean" ? body.signUp : null;
  } catch {
    // The address may be half typed, or the gateway unreachable.
    return null;
  }
}

import type { SignOutAnswer } from "../../../shared/account/connection.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { type GatewayAccess, readAnswer } from "./ask-gateway.ts";

/** Has the gateway revoke a key that it issued to this application. Manually created keys are kept. */
export async function signOutDesktop({
  gatewayUrl,
  apiKey,
}: GatewayAccess): Promise<SignOutAnswer["revoke"]> {
  try {
    const response = await fetch(`${gatewayUrl}/api/auth/desktop/sign-out`, {
      method: "POST",
      headers: { Authorization: `Bearer ${apiKey}` },
      signal: AbortSignal.timeout(6_000),
    });
    const { isOk, body } = await readAnswer(response);
    if (!isOk || !isRecord(body)) return "failed";
    if (body.revoked === true) return "revoked";
    return body.desktopKey === false ? "kept" : "failed";
  } catch {
    // Offline, for example. The key is still removed locally.
    return "failed";
  }
}

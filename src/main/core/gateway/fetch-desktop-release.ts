import { isRecord } from "../../../shared/is-record.ts";
import { readAnswer } from "./ask-gateway.ts";

/** Unvalidated: whoever reads a field checks it. */
export type ReleaseManifest = Readonly<Record<string, unknown>>;

/** What desktop versions there are; null when the gateway doesn't say. */
export async function fetchDesktopRelease(gatewayUrl: string): Promise<ReleaseManifest | null> {
  try {
    const response = await fetch(`${gatewayUrl}/api/v1/public/desktop-release`, {
      signal: AbortSignal.timeout(10_000),
    });
    const { isOk, body } = await readAnswer(response);
    return isOk && isRecord(body) ? body : null;
  } catch {
    // A failed update check is not worth a message.
    return null;
  }
}

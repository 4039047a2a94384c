import { translate } from "../../../shared/texts/translate.ts";
import type { ConnectionStore } from "../store/connection.ts";
import type { PreferenceStore } from "../store/preferences.ts";
import { type GatewayAccess, type NetworkOptions, networkOptions } from "./ask-gateway.ts";

export type GatewaySettings = Pick<
  ConnectionStore,
  "gatewayUrl" | "apiKey" | "hasKey" | "keychainSettled" | "onConnection"
> &
  Pick<PreferenceStore, "prefs">;

/** The current gateway and key; undefined without a key. */
export function accessInUse(
  settings: Pick<ConnectionStore, "gatewayUrl" | "apiKey">,
): GatewayAccess | undefined {
  const apiKey = settings.apiKey();
  return apiKey === null ? undefined : { gatewayUrl: settings.gatewayUrl(), apiKey };
}

/** Waits for a stored key while the keychain is slow, or asks the person for its password. */
export async function keyIsReadable({
  hasKey,
  apiKey,
  keychainSettled,
}: Pick<ConnectionStore, "hasKey" | "apiKey" | "keychainSettled">): Promise<void> {
  if (hasKey() && apiKey() === null) await keychainSettled;
}

/**
 * Returns a function that reads something from the current gateway. Concurrent callers share one request. If
 * the connection changes meanwhile, they get the result for the new one, and `persist` is not called with the
 * old.
 */
export function readForConnection<Answer>(
  settings: GatewaySettings,
  fetchAnswer: (access: GatewayAccess, options: NetworkOptions) => Promise<Answer>,
  persist: (answer: Answer) => void,
): () => Promise<Answer> {
  let underWay: Promise<Answer> | undefined;
  settings.onConnection(() => {
    underWay = undefined;
  });

  const attempt = async (isCurrent: () => boolean): Promise<Answer> => {
    await keyIsReadable(settings);
    const access = accessInUse(settings);
    if (!access)
      throw new Error(
        translate(settings.hasKey() ? "core.gateway.apiKeyUnreadable" : "core.gateway.apiKeyNotSet"),
      );
    const [outcome] = await Promise.allSettled([fetchAnswer(access, networkOptions(settings.prefs()))]);
    if (!isCurrent()) return read();
    if (outcome.status === "rejected") throw outcome.reason;
    persist(outcome.value);
    return outcome.value;
  };

  const read = (): Promise<Answer> => {
    if (underWay) return underWay;
    const own: Promise<Answer> = attempt(() => underWay === own).finally(() => {
      if (underWay === own) underWay = undefined;
    });
    underWay = own;
    return own;
  };
  return read;
}

/*
 * Checks, stores, switches and ends the connection to the gateway, and reads its models, account
 * and usage. An entered address and key pass through readAccess, while operations on the stored
 * connection take accessInUse. The shared list in models follows the connection: saving replaces
 * it with what the gateway has just listed, and removing the key empties it. Answers that carry
 * public settings read them last, so that the caller sees the state after the change.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { Model } from "../../shared/account/models.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { AccountMonitor } from "../core/gateway/account-monitor.ts";
import { type GatewayAccess, networkOptions } from "../core/gateway/ask-gateway.ts";
import { fetchAccount } from "../core/gateway/fetch-account.ts";
import { fetchModels } from "../core/gateway/fetch-models.ts";
import { fetchUsage } from "../core/gateway/fetch-usage.ts";
import type { GatewayModels } from "../core/gateway/gateway-models.ts";
import { accessInUse } from "../core/gateway/read-for-connection.ts";
import { signOutDesktop } from "../core/gateway/sign-out-desktop.ts";
import type { PolicyClient } from "../core/policy/policy-client.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import { describeFailure } from "../core/wrap-result.ts";
import { readGatewayUrl, sameOrigin } from "./support/gateway-address.ts";

export interface ConnectionServices {
  readonly settings: SettingsStore;
  readonly policy: Pick<PolicyClient, "refresh">;
  readonly account: Pick<AccountMonitor, "refresh">;
  readonly models: GatewayModels;
  /** Coding agents on this computer, which are chosen like models. */
  readonly localAgentModels: () => Promise<readonly Model[]>;
}

/**
 * Services that depend on the connection, such as the account and the policy, learn of changes from the
 * settings.
 */
export const connectionHandlers = ({
  settings,
  policy,
  account,
  models,
  localAgentModels,
}: ConnectionServices): Handlers<"connection"> => ({
  // A failure becomes an answer with ok: false instead of a rejection, still with the current
  // settings.
  async saveConnection(given) {
    try {
      const access = readAccess(given, settings);
      // Fetching the models is also the proof that the address and key work. If it throws, neither
      // the shared list nor the stored connection has been touched.
      models.replace(await fetchModels(access, networkOptions(settings.prefs())));
      const isStored = await settings.setConnection(access.gatewayUrl, given.apiKey?.trim() ?? "");
      // A key that could not be stored is still a success: ok stays true, and error carries the
      // warning.
      return {
        ok: true,
        ...(!isStored && { error: translate("core.main.warnings.keyMemoryOnly") }),
        settings: await settings.publicSettings(),
      };
    } catch (error) {
      return { ok: false, error: describeFailure(error), settings: await settings.publicSettings() };
    }
  },

  // Stores nothing. A bad address, a missing key or a failed model request rejects, while a failed
  // account request is only reported beside the result.
  async testConnection(given) {
    const access = readAccess(given, settings);
    const options = networkOptions(settings.prefs());
    const startedAt = performance.now();
    const listed = await fetchModels(access, options);
    // The latency is taken before the account request starts, so it covers the model request
    // alone.
    const found = {
      models: models.allowed(listed).length,
      latencyMs: Math.round(performance.now() - startedAt),
    };
    try {
      return { ...found, account: await fetchAccount(access, options) };
    } catch (error) {
      return { ...found, account: null, accountError: describeFailure(error) };
    }
  },

  async switchProfile(id) {
    if (!(await settings.switchProfile(id))) throw new Error(translate("core.main.errors.profileNotFound"));
    // The switch has already happened here, so an unreachable gateway gives a warning and not an
    // error.
    const warning = await warnOfProfile(settings, models);
    return { settings: await settings.publicSettings(), ...(warning && { warning }) };
  },

  async clearKey() {
    models.replace([]);
    await settings.clearKey();
    return settings.publicSettings();
  },

  async signOut() {
    // Read before clearKey, because the key is needed to sign out at the gateway.
    const access = accessInUse(settings);
    // Without the keychain nobody can tell the gateway which key it is, so it stays valid there.
    const revoking = access ? signOutDesktop(access) : settings.hasKey() ? "failed" : "revoked";
    // The key is removed locally whatever the gateway responds, and before the person can enter another one.
    models.replace([]);
    // The request started above runs on during the removal and is awaited only afterwards, so a
    // slow gateway doesn't delay it.
    await settings.clearKey();
    return { revoke: await revoking, settings: await settings.publicSettings() };
  },

  // Properties are evaluated in order, so the settings are read after the refresh has ended.
  refreshPolicy: async () => ({ ok: await policy.refresh(), settings: await settings.publicSettings() }),

  async listModels() {
    // With allSettled, a failure of one source leaves the models of the other in the answer.
    const [listed, local] = await Promise.allSettled([models.refresh(), localAgentModels()]);
    // Asked after the refresh, so a key removed meanwhile yields no gateway models. After a failed
    // refresh the list held so far is still given, with ok: false.
    const fromGateway = settings.hasKey() ? models.current() : [];
    const all = [...fromGateway, ...(local.status === "fulfilled" ? models.allowed(local.value) : [])];
    if (listed.status === "fulfilled") return { ok: true, models: all };
    return { ok: false, models: all, error: describeFailure(listed.reason) };
  },

  getAccount: async () => ({ account: await account.refresh() }),

  async gatewayUsage(startTimes) {
    const access = accessInUse(settings);
    if (!access) throw new Error(translate("core.main.errors.noApiKey"));
    return { usage: await fetchUsage(access, startTimes, networkOptions(settings.prefs())) };
  },
});

/** Throws the text for an address or key that can't be used. */
function readAccess(
  given: { readonly gatewayUrl: string; readonly apiKey?: string | undefined },
  settings: Pick<SettingsStore, "gatewayUrl" | "apiKey">,
): GatewayAccess {
  const gatewayUrl = readGatewayUrl(given.gatewayUrl);
  // The stored key goes to no other server than the one that it is for.
  const storedKey = sameOrigin(gatewayUrl, settings.gatewayUrl()) ? settings.apiKey() : null;
  const apiKey = given.apiKey?.trim() || storedKey;
  if (!apiKey) throw new Error(translate("core.main.errors.apiKeyRequired"));
  return { gatewayUrl, apiKey };
}

/**
 * Gives the text of a warning, or undefined when the profile has a key and its models could be
 * loaded.
 */
async function warnOfProfile(settings: SettingsStore, models: GatewayModels): Promise<string | undefined> {
  if (!settings.hasKey()) return translate("core.main.warnings.profileNoKey");
  try {
    await models.refresh();
    return undefined;
  } catch (error) {
    return translate("core.main.warnings.profileSwitchedUnreachable", { error: describeFailure(error) });
  }
}

/*
 * Tests the connection handlers with a real settings store and a local gateway whose answers can
 * be replaced by path. Each test starts with a fresh gateway and store; `open` can swap the store,
 * models and handlers in the middle of a test, while the gateway stays.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { Gateway } from "../../../tools/gateway/gateway.ts";
import type { GatewayAccess } from "../core/gateway/ask-gateway.ts";
import { fetchAccount } from "../core/gateway/fetch-account.ts";
import { GatewayModels } from "../core/gateway/gateway-models.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import { openTestStore } from "../core/store/testing/open-test-store.ts";
import { connectionHandlers } from "./connection.ts";

let gateway: Gateway;
let settings: SettingsStore;
let models: GatewayModels;
let handlers: ReturnType<typeof connectionHandlers>;
beforeEach(async () => {
  gateway = await Gateway.open();
  await open();
});
afterEach(() => gateway.close());

/**
 * An empty `keychain` means a system without one, and an earlier `userData` opens the same data
 * again, as after a restart. The models and handlers are rebuilt too, since they hold on to the
 * store.
 */
async function open(keychain = "one", userData?: string) {
  settings = await openTestStore({ keychain, userData });
  models = new GatewayModels(settings);
  // A function, so that each account request uses the address and key stored at that moment.
  const access = (): GatewayAccess => ({
    gatewayUrl: settings.gatewayUrl(),
    apiKey: settings.apiKey() ?? "",
  });
  handlers = connectionHandlers({
    localAgentModels: async () => [],
    settings,
    models,
    policy: { refresh: async () => true },
    account: { refresh: () => fetchAccount(access(), { timeoutMs: 5_000, retries: 0 }) },
  });
}

const save = (gatewayUrl: string, apiKey?: string) => handlers.saveConnection({ gatewayUrl, apiKey });
const ids = async () => (await handlers.listModels()).models.map(({ id }) => id);

test("a connection is saved when its key has listed the models", async () => {
  // Spaces around both values and the slashes at the end of the address must be gone from what is
  // stored.
  expect(await save(` ${gateway.url}// `, ` ${gateway.key} `)).toMatchObject({
    ok: true,
    settings: { gatewayUrl: gateway.url, hasKey: true },
  });
  expect(models.current()).toHaveLength(gateway.service.models.length);

  const refused = await save(gateway.url, "wrong");
  expect(refused).toMatchObject({ ok: false, error: "API key is invalid or has been revoked." });
  // A refused key must not replace the one that works.
  expect(settings.apiKey()).toBe(gateway.key);
});

test("the stored key is for its own server alone", async () => {
  await save(gateway.url, gateway.key);
  // A blank key means the stored one, and the extra slash still counts as the same server.
  expect(await save(`${gateway.url}/`, " ")).toMatchObject({ ok: true });
  const other = await Gateway.open();
  expect(await save(other.url)).toMatchObject({ ok: false, error: "API key is required." });
  await expect(handlers.testConnection({ gatewayUrl: other.url, apiKey: undefined })).rejects.toThrow();
  // The refusal has to come before any request, or the stored key could reach the other server.
  expect(other.requests).toHaveLength(0);
  await other.close();
});

test("without a keychain the person learns that the key is not kept", async () => {
  await open("");
  const saved = await save(gateway.url, gateway.key);
  expect(saved).toMatchObject({ ok: true, error: expect.stringContaining("this session only") });
  // The key is still held for the session, so saving without one works and does not repeat the
  // warning.
  expect(await save(gateway.url)).not.toHaveProperty("error");
});

test("a tried connection changes nothing, and may have no account", async () => {
  const given = { gatewayUrl: gateway.url, apiKey: gateway.key };
  // An account that can't be fetched must not fail the whole trial: the models are still counted,
  // and the reason is given separately.
  gateway.answerAt("/api/v1/account", { status: 404 });
  expect(await handlers.testConnection(given)).toEqual({
    models: gateway.service.models.length,
    latencyMs: expect.any(Number),
    account: null,
    accountError: "This gateway version does not provide account information.",
  });
  expect([settings.hasKey(), models.current()]).toEqual([false, []]);
});

test("the organisation's models are the only ones, and the last known stay while the gateway is away", async () => {
  expect(await handlers.listModels()).toEqual({ ok: false, models: [], error: "API key is not set." });
  await save(gateway.url, gateway.key);
  settings.setManagedPolicy({ ...settings.managedPolicy(), allowedModels: ["gpt-6-luna"] }, () =>
    settings.policyStatus(),
  );
  expect(await ids()).toEqual(["gpt-6-luna"]);
  gateway.answerAt("/api/v1/models", { status: 500 });
  // The request fails, yet the last known list is still returned, and still limited to the allowed
  // model.
  expect(await handlers.listModels()).toMatchObject({ ok: false, models: [{ id: "gpt-6-luna" }] });
});

test("a profile without a key and one without its gateway are switched to with a warning", async () => {
  await settings.addProfileWithoutKey("Empty", "https://empty.example");
  await save(gateway.url, gateway.key);
  // Saves the working connection as a second profile, so the one without a key stays first in the
  // list.
  const away = await settings.saveProfile("Away");
  const [empty] = (await settings.publicSettings()).profiles;
  const switchTo = async (id = "") => (await handlers.switchProfile(id)).warning;
  expect(await switchTo(empty?.id)).toBe("This profile has no API key.");
  expect(await ids()).toEqual([]);
  gateway.answerAt("/api/v1/models", { status: 500 });
  expect(await switchTo(away)).toMatch(/^Switched profile, but could not reach the gateway: Failed/);
  // This profile is already active, so choosing it again gives no warning although the gateway
  // failed before.
  expect(await switchTo(away)).toBeUndefined();
  await expect(switchTo("nobody")).rejects.toThrow("This profile was not found.");
});

test("signing out removes the key here whatever the gateway says", async () => {
  await save(gateway.url, gateway.key);
  // The delay keeps the request open, so the next check sees that key and models are gone before
  // the gateway has answered.
  gateway.answerAt("/api/auth/desktop/sign-out", { status: 500, waitMs: 100 });
  const signingOut = handlers.signOut();
  expect([settings.apiKey(), models.current()]).toEqual([null, []]);
  expect(await signingOut).toMatchObject({ revoke: "failed", settings: { hasKey: false } });
  // With no key left there is nothing to revoke, and this counts as done.
  expect(await handlers.signOut()).toMatchObject({ revoke: "revoked" });

  await save(gateway.url, gateway.key);
  // The same data without its keychain: revoking fails, but afterwards the settings must still
  // report no key.
  await open("", settings.userDataDir());
  expect(await handlers.signOut()).toMatchObject({ revoke: "failed", settings: { hasKey: false } });
});

/*
 * Checks the functions that ask the gateway for models, the account, usage, desktop versions and
 * signing out. Most tests set what a local gateway serves or queue a reply for one path, then
 * compare the parsed result or the message meant for the person. The time limit and the lost
 * connection need a bare HTTP server instead, since it can leave an answer unfinished and then
 * disappear.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Gateway } from "../../../../tools/gateway/gateway.ts";
import type { Reply } from "../../../../tools/gateway/reply.ts";
import { type GatewayAccess, type NetworkOptions, networkOptions } from "./ask-gateway.ts";
import { fetchAccount } from "./fetch-account.ts";
import { fetchDesktopRelease } from "./fetch-desktop-release.ts";
import { fetchModels } from "./fetch-models.ts";
import { fetchUsage } from "./fetch-usage.ts";
import { signOutDesktop } from "./sign-out-desktop.ts";

/**
 * Without retries, a single queued reply decides the outcome.
 */
const once15s = networkOptions({ requestTimeoutSec: 15, requestRetries: 0 });

let gateway: Gateway;
let access: GatewayAccess;
beforeEach(async () => {
  gateway = await Gateway.open();
  access = { gatewayUrl: gateway.url, apiKey: gateway.key };
});
afterEach(() => gateway.close());

test("models come in the gateway's order, with what the person pays for them", async () => {
  const pricing = { platform_input_per_million: "1.50", input_per_million: 1, output_per_million: 0 };
  // The entries are incomplete on purpose, hence the cast. The last one has no id and must be left
  // out of the result.
  gateway.service.models = [
    { id: "auto", auto: true, effective_context: 0, max_context: 9 },
    { id: "a", name: "A", provider: "P", model_context: 5, max_context: 4, pricing },
    { id: "own", billed_by: "provider", pricing },
    {},
  ] as unknown as typeof gateway.service.models;
  const unpriced = { inputPerMillion: null, outputPerMillion: null, cachedInputPerMillion: null };
  // A context of 0 stays 0, while a missing one becomes null. For "a" the platform's input price
  // of 1.50 wins over 1, and an output price of 0 is kept as a price. "own" is billed by its
  // provider, so its prices are dropped although the gateway sent them.
  expect(await fetchModels(access, once15s)).toEqual([
    { id: "auto", auto: true, name: "auto", provider: "", context: 0, capacity: 9, ...unpriced },
    {
      id: "a",
      name: "A",
      provider: "P",
      context: 4,
      capacity: 5,
      inputPerMillion: 1.5,
      outputPerMillion: 0,
      cachedInputPerMillion: null,
    },
    { id: "own", name: "own", provider: "", context: null, capacity: null, ...unpriced },
  ]);
  expect(gateway.requests[0]).toMatchObject({
    headers: { "x-timezone": Intl.DateTimeFormat().resolvedOptions().timeZone },
    query: new URLSearchParams("include=auto"),
  });
});

test("an account is read as far as it can be understood", async () => {
  // The period is unknown and `used` is a string. The allowance survives with "none" and null in
  // their place, whereas the copy of an unknown kind and the null entry are dropped.
  const allowance = { id: "a", kind: "usd", period: "week", limit: 5, used: "2", remaining: null };
  gateway.service.account = {
    is_admin: true,
    billing_mode: "free",
    balance_usd: "12.5",
    plan_names: { en: "Pro", de: 1 },
    connection_mode: "other",
    allowances: [allowance, { ...allowance, kind: "credits" }, null],
  };
  const account = await fetchAccount(access, once15s);
  expect(account).toMatchObject({
    billingMode: "unlimited",
    balanceUsd: 12.5,
    plan: "",
    planName: null,
    planNames: { en: "Pro" },
    allowances: [{ id: "a", period: "none", limit: 5, used: null, resetsAt: null, enforcement: "hard" }],
  });
  // An unknown mode is left out altogether instead of being passed on.
  expect(account).not.toHaveProperty("connectionMode");
  expect(account.allowances).toHaveLength(1);
});

test("usage is asked for at most three times at once", async () => {
  const day = Date.UTC(2026, 0, 1);
  // Five starting points are given, one millisecond apart, and only the first three are answered.
  const usage = await fetchUsage(access, [day, day + 1, day + 2, day + 3, day + 4], once15s);
  expect(usage?.map(({ from }) => from)).toEqual([day, day + 1, day + 2]);
});

const ask = { models: fetchModels, account: fetchAccount, usage: readUsage };
/**
 * `fetchUsage` also takes a list of starting points, so this gives it the same parameters as the
 * other two. Being a function declaration, it can be used in the table above.
 */
function readUsage(to: GatewayAccess, options: NetworkOptions) {
  return fetchUsage(to, [0], options);
}

// The messages are matched as substrings, so those with an address can stop before the port, which
// differs from run to run. A page of HTML with status 200, as a network's sign-in page sends,
// counts as no server found. For the account, a 404 has two meanings, told apart by whether its
// body is the gateway's own error.
test.each<[keyof typeof ask, Reply, string]>([
  ["models", { status: 401 }, "API key is invalid or has been revoked."],
  ["models", { status: 404 }, "No Tavrino server was found at http://127.0.0.1"],
  ["models", { status: 503 }, "Failed to fetch gateway model list (HTTP 503)."],
  ["models", { status: 200, body: "<p>Sign in to this network</p>" }, "No Tavrino server was found at http"],
  ["account", { status: 401 }, "API key is invalid or has been revoked."],
  [
    "account",
    { status: 404, body: { error: "Account not found" } },
    "Account for this API key was not found.",
  ],
  ["account", { status: 404, body: "?" }, "This gateway version does not provide account information."],
  ["account", { status: 500 }, "Failed to fetch account details (HTTP 500)."],
  ["usage", { status: 401 }, "Failed to fetch gateway usage records (HTTP 401)."],
])("%s refused with %j", async (what, reply, message) => {
  // Usage is refused through the account path too, so its row relies on `fetchUsage` asking there.
  const path = what === "models" ? "/api/v1/models" : "/api/v1/account";
  // The row is spread last, so its own body replaces the empty default.
  gateway.answerAt(path, { body: "", ...reply });
  await expect(ask[what](access, once15s)).rejects.toThrow(message);
});

test("a key that no header can carry is an invalid one", async () => {
  // Cyrillic letters lie outside the characters that `fetch` accepts in a header value, so the
  // call fails before anything is sent. The person should still hear about the key, not about the
  // network.
  const wrongKey = { ...access, apiKey: "ключ\n" };
  await expect(fetchModels(wrongKey, once15s)).rejects.toThrow("API key is invalid");
});

test("errors of the server are tried again, refusals are not", async () => {
  // Two failures use up both retries, and the third request gets the normal answer.
  gateway.answerAt("/api/v1/models", { status: 503 }, { status: 503 });
  expect(await fetchModels(access, { ...once15s, retries: 2 })).not.toHaveLength(0);
  expect(gateway.requests).toHaveLength(3);

  gateway.answerAt("/api/v1/models", { status: 429 });
  await expect(fetchModels(access, { ...once15s, retries: 2 })).rejects.toThrow("HTTP 429");
  // The 429 added just one request to the three before it, although two retries were allowed.
  expect(gateway.requests).toHaveLength(4);
});

test("the time limit covers an answer that begins and never ends", async () => {
  // The status and the first bytes arrive at once, so a limit that covered only the wait for the
  // headers would not end this request.
  const server = createServer((_, response) => void response.writeHead(200).write('{"data":['));
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  const gatewayUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const silent = fetchModels({ gatewayUrl, apiKey: "key" }, { timeoutMs: 100, retries: 0 });
  await expect(silent).rejects.toThrow(`${gatewayUrl} did not respond in time.`);
  // The unfinished response would keep its connection open, and "close" is emitted only after all
  // connections have ended.
  server.closeAllConnections();
  server.close();
  await once(server, "close");
  // Nothing listens at this address any more, so the same call now fails to connect, which has a
  // message of its own.
  const gone = fetchModels({ gatewayUrl, apiKey: "key" }, once15s);
  await expect(gone).rejects.toThrow(`Could not reach ${gatewayUrl}.`);
});

// "kept" needs a clear statement that the key is not a desktop key. An unreadable body counts as
// failed, and so does an error status, even if its body claims that the key was revoked.
test.each<[Reply, string]>([
  [{ body: { revoked: true, desktopKey: true } }, "revoked"],
  [{ body: { revoked: false, desktopKey: false } }, "kept"],
  [{ body: { revoked: false, desktopKey: true } }, "failed"],
  [{ body: "?" }, "failed"],
  [{ status: 500, body: { revoked: true } }, "failed"],
])("signing out answered with %j", async (reply, outcome) => {
  gateway.answerAt("/api/auth/desktop/sign-out", { status: 200, ...reply });
  expect(await signOutDesktop(access)).toBe(outcome);
});

test("the list of desktop versions is passed on, if there is one", async () => {
  // A gateway that has no release to offer gives null, not an error.
  expect(await fetchDesktopRelease(gateway.url)).toBeNull();
  gateway.service.release = { version: "2.0.0" };
  expect(await fetchDesktopRelease(gateway.url)).toEqual({ version: "2.0.0" });
});

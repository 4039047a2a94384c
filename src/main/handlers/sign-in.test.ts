import { request } from "node:http";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Gateway } from "../../../tools/gateway/gateway.ts";
import { GatewayModels } from "../core/gateway/gateway-models.ts";
import { BrowserSignIn, type BrowserSignInOptions } from "../core/sign-in/browser-sign-in.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import { openTestStore } from "../core/store/testing/open-test-store.ts";
import { signInHandlers } from "./sign-in.ts";

const tokenPath = "/api/auth/desktop/token";
const signOutPath = "/api/auth/desktop/sign-out";

let gateway: Gateway;
let settings: SettingsStore;
let handlers: ReturnType<typeof signInHandlers>;
let opened: URL[];
beforeEach(async () => {
  gateway = await Gateway.open();
  await open();
});
afterEach(() => gateway.close());

async function open({
  keychain = "one",
  ...options
}: Partial<BrowserSignInOptions & { keychain: string }> = {}) {
  opened = [];
  settings = await openTestStore({ keychain });
  const openAddress = async (address: string) => void opened.push(new URL(address));
  const signIn = new BrowserSignIn({ openAddress, ...options });
  handlers = signInHandlers({ settings, models: new GatewayModels(settings), signIn });
}

const signIn = () => handlers.browserSignIn({ gatewayUrl: `${gateway.url}/`, signup: false });

const patient = { timeout: 10_000, interval: 5 };

/** Where the gateway's page sends the browser after the person's answer. */
async function callbackAddress(answer: "yes" | "no"): Promise<string> {
  const page = await vi.waitFor(() => opened.at(-1) ?? Promise.reject(new Error("no page")), patient);
  const body = new URLSearchParams([...page.searchParams, ["answer", answer]]);
  const response = await fetch(page, { method: "POST", body, redirect: "manual" });
  return response.headers.get("location") ?? "";
}

test("who agrees in the browser is signed in", async () => {
  const signingIn = signIn();
  const page = await (await fetch(await callbackAddress("yes"))).text();
  expect(page).toContain("You're signed in");
  expect(await signingIn).toMatchObject({
    account: { name: "Ada Lovelace", email: "ada@example.com" },
    settings: { hasKey: true, gatewayUrl: gateway.url, signedInAs: { name: "Ada Lovelace" } },
  });
  expect(settings.apiKey()).toMatch(/^desktop-/);
  expect(handlers.cancelBrowserSignIn()).toBe(false);
});

test("without a keychain the person learns that the key is not kept", async () => {
  await open({ keychain: "" });
  const signingIn = signIn();
  await fetch(await callbackAddress("yes"));
  expect(await signingIn).toMatchObject({ warning: expect.stringContaining("this session only") });
});

test.each([
  ["the gateway makes the key", tokenPath],
  ["the new key is tried out", "/api/v1/models"],
])("cancelled while %s, nothing is stored and the key is turned off", async (_, path) => {
  gateway.answerAt(path, { waitMs: 50 });
  const signingIn = expect(signIn()).rejects.toThrow("Sign-in was cancelled.");
  const reached = gateway.nextRequest(path);
  const revoked = gateway.nextRequest(signOutPath);
  await fetch(await callbackAddress("yes"));
  await reached;
  expect(handlers.cancelBrowserSignIn()).toBe(true);
  await signingIn;
  expect((await revoked).headers.authorization).toMatch(/^Bearer desktop-/);
  expect(settings.hasKey()).toBe(false);
});

test("a key with which no models are listed is turned off", async () => {
  gateway.answerAt("/api/v1/models", { status: 500 });
  const signingIn = expect(signIn()).rejects.toThrow("Failed to fetch gateway model list");
  const revoked = gateway.nextRequest(signOutPath);
  await fetch(await callbackAddress("yes"));
  await signingIn;
  await revoked;
  expect(settings.hasKey()).toBe(false);
});

test("a second attempt ends the first, and its page with it", async () => {
  const first = expect(signIn()).rejects.toThrow("Sign-in was cancelled.");
  const stale = await callbackAddress("yes");
  const second = signIn();
  await first;
  await expect(fetch(stale)).rejects.toThrow();
  await vi.waitFor(() => expect(opened).toHaveLength(2), patient);
  await fetch(await callbackAddress("yes"));
  expect(await second).toMatchObject({ settings: { hasKey: true } });
});

test("only the browser that comes back from the page is heard", async () => {
  const signingIn = expect(signIn()).rejects.toThrow("Sign-in was cancelled in the browser.");
  const callback = new URL(await callbackAddress("no"));
  const ask = (path: string, { method = "GET", host = callback.host } = {}) =>
    new Promise((resolve, reject) => {
      const { port } = callback;
      const asked = request({ host: "127.0.0.1", port, path, method, headers: { host } });
      asked.on("response", (response) => resolve(response.resume().statusCode)).on("error", reject);
      asked.end();
    });
  const path = callback.pathname + callback.search;
  expect(await ask("/favicon.ico")).toBe(404);
  expect(await ask("/callback?state=other&code=12345678901234567890")).toBe(404);
  expect(await ask(path, { method: "POST" })).toBe(400);
  expect(await ask(path, { host: `localhost:${callback.port}` })).toBe(400);
  expect(await ask(`${path}&code=1234567890123456789`)).toBe(200);
  await signingIn;
});

test.each<[string, Partial<BrowserSignInOptions>, string]>([
  ["nobody answers in time", { timeoutMs: 1 }, "Sign-in timed out"],
  [
    "there is no browser",
    { openAddress: () => Promise.reject(new Error("none")) },
    "The browser could not be opened. Use an API key instead.",
  ],
])("when %s, the attempt says so and ends", async (_, options, text) => {
  await open(options);
  await expect(signIn()).rejects.toThrow(text);
  expect(handlers.cancelBrowserSignIn()).toBe(false);
});

test.each([
  [{ status: 429, body: { code: "desktop_rate_limited" } }, "Too many sign-in attempts"],
  [{ status: 200, body: { key: "" } }, "Sign-in could not be completed"],
])("a gateway that answers %j gives no key", async (answer, text) => {
  gateway.answerAt(tokenPath, answer);
  const signingIn = expect(signIn()).rejects.toThrow(text);
  await fetch(await callbackAddress("yes"));
  await signingIn;
});

test("no browser opens for an address to which no key may be sent", async () => {
  await expect(handlers.browserSignIn({ gatewayUrl: "http://192.168.1.4", signup: false })).rejects.toThrow(
    "Enter a valid server address",
  );
  expect(opened).toHaveLength(0);
});

test("whether accounts can be made is known only when the gateway says it", async () => {
  expect(await handlers.signUpAvailable(` ${gateway.url}/ `)).toBe(true);
  gateway.service.isSignUpOpen = false;
  expect(await handlers.signUpAvailable(gateway.url)).toBe(false);
  gateway.answerAt("/api/v1/public/sign-in-methods", { status: 500 });
  expect(await handlers.signUpAvailable(gateway.url)).toBeNull();
  expect(await handlers.signUpAvailable("gateway.example")).toBeNull();
});

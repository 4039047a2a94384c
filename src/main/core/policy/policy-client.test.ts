/*
 * Runs the policy client against an HTTP server on this computer and checks how policy files on
 * disk are found and read. A test assigns `answer` to decide how the server responds, and reads
 * `requests` for what the client sent. Clients come from `openClient`, along with their store, the
 * path of their device file and the rules they have announced so far. As `answer` and `requests`
 * belong to the whole module, the tests have to run one after another.
 */
import { once } from "node:events";
import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openTestStore } from "../store/testing/open-test-store.ts";
import { devicePolicyPaths, readDevicePolicy } from "./device-policy.ts";
import { PolicyClient } from "./policy-client.ts";

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

/**
 * Looked up when a request arrives, so a test can exchange it between two refreshes.
 */
let answer: Answer;
let requests: IncomingMessage[];
let address: string;
const server = createServer((request, response) => {
  requests.push(request);
  answer(request, response);
});
beforeEach(async () => {
  requests = [];
  // Port 0 makes the system pick a free one, which is known only once the server listens.
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(() => {
  server.closeAllConnections();
  server.close();
});

/**
 * The revision equals the rules because the client detects changes by revision alone: other rules
 * are then also a change.
 */
const policy = (rules: string) => ({ schema: 1, revision: rules, orgRules: rules });
const tell =
  (rules: string): Answer =>
  (_, response) =>
    response.setHeader("ETag", `"${rules}"`).end(JSON.stringify({ policy: policy(rules) }));
/**
 * The body stays empty, so even a 200 fails when the client parses it as JSON.
 */
const status =
  (code: number): Answer =>
  (_, response) =>
    response.writeHead(code).end();

/**
 * Passing the folder of an earlier store stands for a restart, as the new client reads the cache
 * left there. The device file doesn't exist until a test writes it, and naming it keeps the
 * computer's own policy file out of the tests.
 */
async function openClient({ userData = "" } = {}) {
  const store = await openTestStore({ userData });
  const device = join(store.userData, "device.json");
  const options = { userData: store.userData, appVersion: "1.2.0", platform: "linux" as const };
  const client = await PolicyClient.open({ ...options, connection: store, devicePath: device });
  const heard: string[] = [];
  client.onChange(({ orgRules }) => heard.push(orgRules));
  return { store, client, device, heard };
}

test("the gateway's policy outlives failures and a restart, and ends when the gateway has none", async () => {
  const { store, client, heard } = await openClient();
  expect(await client.refresh()).toBe(false);
  expect(requests).toHaveLength(0);

  // A new connection makes the client ask by itself.
  let answerFirst = () => {};
  // Holds the first response back, so that the request is still under way when two more refreshes
  // join it.
  answer = (request, response) => {
    answerFirst = () => tell("one")(request, response);
  };
  await store.setConnection(`${address}/`, "key");
  // Before the request has arrived, `answerFirst` does nothing, and calling it would leave the
  // client without a response.
  await expect.poll(() => requests).toHaveLength(1);
  const refreshes = Promise.all([client.refresh(), client.refresh()]);
  answerFirst();
  expect(await refreshes).toEqual([true, true]);
  expect(requests).toHaveLength(1);
  expect(requests[0]?.url).toBe("/api/v1/desktop/config");
  expect(requests[0]?.headers).toMatchObject({
    authorization: "Bearer key",
    "x-tavrino-install": await readFile(join(store.userData, "policy-client-id"), "utf8"),
    "x-tavrino-version": "1.2.0",
    "x-tavrino-platform": "linux",
  });

  const later = await openClient({ userData: store.userData });
  // Without this, the first refresh would announce the cached "one", and `later.heard` would not
  // begin with the empty rules.
  later.client.markApplied(later.client.current().revision);
  const wrongSchema: Answer = (_, response) => response.end('{"policy":{"schema":2}}');
  for (const failure of [status(500), status(200), wrongSchema]) {
    answer = failure;
    expect(await later.client.refresh()).toBe(false);
    expect(later.client.status().stale).toBe(true);
    expect(later.client.current().orgRules).toBe("one");
  }
  // A 304 has no body: the cached policy stays, with a new time of fetching. The ETag sent along
  // comes from the cache file, as this client has had no successful response yet.
  answer = status(304);
  expect(await later.client.refresh()).toBe(true);
  expect(requests.at(-1)?.headers["if-none-match"]).toBe('"one"');
  expect(later.client.status()).toMatchObject({ stale: false, fetchedAt: expect.any(Number) });
  // Unlike the failures above, a 404 counts as an answer, and replaces the policy with the empty
  // one.
  answer = status(404);
  expect(await later.client.refresh()).toBe(true);
  expect([heard, later.heard]).toEqual([["one"], [""]]);
});

// Such a policy would otherwise share the empty policy's revision, and the client would take it
// for no change.
test("a policy without a revision is told as well", async () => {
  const { store, client, heard } = await openClient();
  answer = (_, response) => response.end('{"policy":{"schema":1,"orgRules":"one"}}');
  await store.setConnection(address, "key");
  await client.refresh();
  expect(heard).toEqual(["one"]);
});

test("with the account the policy changes at once, whatever the old one's gateway still answers", async () => {
  const { store, client, heard } = await openClient();
  answer = tell("one");
  await store.setConnection(address, "key one");
  await client.refresh();

  // Resolves when the old key's request has reached the server, with a function that answers it
  // later.
  const asked = new Promise<() => void>((resolve) => {
    answer = (request, response) => resolve(() => tell("late")(request, response));
  });
  const old = client.refresh();
  const answerOld = await asked;
  answer = tell("two");
  const changed = new Promise<void>((resolve) => store.onConnection(resolve));
  const saved = store.setConnection(address, "key two");
  // The checks below run once the change is announced, before the new account's policy is in. The
  // cache still holds "one", but for another account, so it doesn't count.
  await changed;
  expect(client.current().orgRules).toBe("");
  expect(client.status().fetchedAt).toBeNull();
  await client.refresh();
  // This answer arrives after the new policy. The client finds that the account is no longer the
  // one it asked for, and drops it: "late" is never heard.
  answerOld();
  expect(await old).toBe(false);
  await saved;
  expect(heard).toEqual(["one", "", "two"]);

  await store.clearKey();
  expect(client.current().orgRules).toBe("");
});

test("the file on this computer is read with each refresh, also without an account", async () => {
  const { client, device, heard } = await openClient();
  // PowerShell begins the file with a byte-order mark.
  await writeFile(device, `\ufeff${JSON.stringify({ orgRules: "from the device", settings: 5 })}`);
  // The wrong `settings` counts as the one issue, while `orgRules` still applies.
  await client.refresh();
  expect(client.status()).toMatchObject({ device: true, deviceIssues: 1 });
  // A file that exists but can't be parsed turns the kill switch on, unlike a file that doesn't
  // exist.
  await writeFile(device, "{");
  await client.refresh();
  expect(client.current().killSwitch).toEqual({ enabled: true, message: "device-policy-unreadable" });
  expect(heard).toEqual(["from the device", ""]);
});

test("the place of the application's earlier name counts only while the present one is empty", async () => {
  const folder = await mkdtemp(join(tmpdir(), "policy-"));
  const paths = [join(folder, "now.json"), join(folder, "earlier.json")];
  expect(await readDevicePolicy(paths)).toEqual({ document: null, issueCount: 0 });
  await writeFile(join(folder, "earlier.json"), '{"orgRules":"earlier"}');
  expect((await readDevicePolicy(paths)).document).toEqual({ orgRules: "earlier" });
  // An empty object is a policy too: the first file that exists ends the search, and the two are
  // not merged.
  await writeFile(join(folder, "now.json"), "{}");
  expect((await readDevicePolicy(paths)).document).toEqual({});
});

// A platform without a known place gets an empty list, so its first path is undefined.
test.each([
  ["linux", {}, "/etc/tavrino/managed-policy.json"],
  ["darwin", {}, "/Library/Application Support/Tavrino/managed-policy.json"],
  ["win32", {}, "C:\\ProgramData\\Tavrino\\managed-policy.json"],
  ["win32", { ProgramData: "D:\\Data" }, "D:\\Data\\Tavrino\\managed-policy.json"],
  ["freebsd", {}, undefined],
] as const)("administrators of %s with %j install the file at %s", (platform, env, expected) => {
  expect(devicePolicyPaths(platform, env)[0]).toBe(expected);
});

/*
 * Tests the account monitor together with the code that announces alerts and the code that refuses
 * new work, against a local gateway and a real settings store. A refresh reads the account over
 * HTTP, and its result arrives in `pushed` as window updates and in `events` as the actions that
 * alerts caused. Polling is not started, so reads happen only when a test asks for them.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { closedGate } from "../../../../tools/gateway/gate.ts";
import { Gateway } from "../../../../tools/gateway/gateway.ts";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import type { SettingsStore } from "../store/settings-store.ts";
import { openTestStore } from "../store/testing/open-test-store.ts";
import { AccountMonitor } from "./account-monitor.ts";
import { announceAlerts } from "./announce-alerts.ts";
import { findAllowanceProblem } from "./find-allowance-problem.ts";

const accountPath = "/api/v1/account";

let gateway: Gateway;
let store: SettingsStore;
let monitor: AccountMonitor;
let pushed: UpdateMessage[];
let events: string[];
beforeEach(async () => {
  gateway = await Gateway.open();
  store = await openTestStore();
  pushed = [];
  events = [];
  // The callbacks look up `pushed` and `events` when they are called, so a test may replace the
  // arrays later.
  monitor = new AccountMonitor({
    settings: store,
    broadcast: (message) => void pushed.push(message),
    runningTasks: () => 0,
    onAlerts: (alerts, account) =>
      announceAlerts(alerts, account, {
        prefs: store.prefs(),
        notifyRunningTasks: (text) => events.push(`tell ${text}`),
        stopRunningTasks: (note) => events.push(`stop ${note}`),
        notify: ({ title, body }) => events.push(`notify ${title}: ${body}`),
      }),
  });
  await store.setConnection(gateway.url, gateway.key);
});
afterEach(async () => {
  monitor.dispose();
  await gateway.close();
});

const requests = (name: string, used: number, limit = 100) => ({
  id: name,
  kind: "requests",
  period: "day",
  limit,
  used,
  remaining: limit - used,
  enforcement: "hard",
});

test("callers share one read, and windows hear of it", async () => {
  const [one, other] = await Promise.all([monitor.refresh(), monitor.refresh()]);
  expect(other).toBe(one);
  // The account was fetched a moment ago, well within the default age of 30 seconds, so this
  // causes no second request.
  expect(await monitor.ensureFresh()).toBe(one);
  expect(gateway.requests).toHaveLength(1);
  expect(pushed).toEqual([{ type: "account", account: one }]);
  expect(monitor.current).toBe(one);
});

test("an answer for the former key is told to nobody", async () => {
  const gate = closedGate();
  gateway.answerAt(accountPath, { endsAfter: gate.opened });
  gateway.service.account = { plan: "old" };
  const request = gateway.nextRequest(accountPath);
  const reading = monitor.refresh();
  // The key may be cleared only once the request has reached the gateway. Otherwise the read might
  // not have started with the former key, and the test would prove nothing.
  await request;
  await store.clearKey();
  gate.open();
  await expect(reading).rejects.toThrow("API key is not set.");
  expect(monitor.current).toBeNull();
  expect(pushed).toEqual([]);

  // Here the connection changes while a read with a refused key is pending. That read must settle
  // with the new connection's account, not with the refusal.
  await store.setConnection(gateway.url, "no longer valid");
  const refused = monitor.refresh();
  gateway.service.account = { plan: "new" };
  await store.setConnection(gateway.url, gateway.key);
  expect(await refused).toMatchObject({ plan: "new" });
});

test("each allowance alerts once, and running tasks end when nothing is left", async () => {
  // Events are emptied before each read, while the monitor keeps its levels from one read to the
  // next. Each result therefore holds just what changed.
  const read = async (...allowances: readonly object[]) => {
    gateway.service.account = { billing_mode: "subscription", allowances };
    events = [];
    await monitor.refresh();
    return events;
  };
  // 79 of 100 is one below the warning threshold of 80 percent.
  expect(await read(requests("a", 79), requests("b", 0))).toEqual([]);
  const warning = "80% of Daily requests limit reached: 80 / 100 requests.";
  expect(await read(requests("a", 80), requests("b", 0))).toEqual([
    `tell ${warning}`,
    `notify Approaching plan limit: ${warning}`,
  ]);
  // Falling back from 80 to 75 is no news, so nothing is announced.
  expect(await read(requests("a", 75), requests("b", 0))).toEqual([]);
  // Both allowances are now full, so each gets its own notice. Running tasks get no separate
  // warning, because the single stop note that follows the notices already gives the reason.
  expect(await read(requests("a", 100), requests("b", 100))).toEqual([
    "notify Plan limit reached: Daily requests limit reached.",
    "notify Plan limit reached: Daily requests limit reached.",
    "stop Daily requests limit reached (100 requests). Adding wallet credits does not bypass this limit. Running tasks were stopped.",
  ]);
});

test("new work is refused only for what a second look confirms", async () => {
  const problem = () => findAllowanceProblem(monitor, store.prefs());
  gateway.service.account = { allowances: [requests("a", 100)] };
  expect(await problem()).toMatch(/^Daily requests limit reached/);

  // The account in memory still says 100 of 100 and is fresh enough for `ensureFresh`. Only
  // another read can reveal the raised limit of 200.
  gateway.service.account = { allowances: [requests("a", 100, 200)] };
  expect(await problem()).toBeNull();

  // An account that can't be read is no reason to refuse work.
  await store.setConnection(gateway.url, "wrong key");
  expect(await problem()).toBeNull();
});

/*
 * Checks when an allowance warns, when it blocks new work and when the wallet's balance matters.
 * `follow` feeds values one after another into `nextAllowanceLevels` and hands the levels on,
 * since the outcome depends on the level before. The other tests build an account from a few
 * fields and ask about it once.
 */
import { expect, test } from "vitest";
import type { Account, Allowance } from "./account.ts";
import {
  type AllowanceLevel,
  type AllowanceThresholds,
  allowanceBlock,
  nextAllowanceLevels,
  walletMatters,
} from "./allowances.ts";

/**
 * With a limit of 100, the used number is also the percentage.
 */
const allowance = (fields: Partial<Allowance>): Allowance => ({
  id: "requests",
  kind: "requests",
  period: "day",
  limit: 100,
  used: 0,
  remaining: 100,
  resetsAt: null,
  enforcement: "hard",
  ...fields,
});

const wallet = (remaining: number | null): Allowance =>
  allowance({ id: "wallet", kind: "usd", period: "none", limit: null, used: null, remaining });

const used = (percent: number): Allowance => allowance({ used: percent, remaining: 100 - percent });

/** Each value in turn, with the level it leads to; "!" marks an alert. */
function follow(
  values: readonly Allowance[],
  thresholds: Partial<AllowanceThresholds> = {},
): readonly string[] {
  // Kept across the values; starting afresh each time would repeat the alert for every value past
  // the threshold.
  let levels: ReadonlyMap<string, AllowanceLevel> = new Map();
  return values.map((value) => {
    const all = { warnPercent: 80, lowBalanceUsd: 5, walletMatters: true, ...thresholds };
    const next = nextAllowanceLevels(levels, [value], all);
    levels = next.levels;
    return `${levels.get(value.id)}${next.alerts.length > 0 ? "!" : ""}`;
  });
}

test("a warning is given once and goes only when the value has clearly come back", () => {
  // With a threshold of 80, 81 warns, 75 keeps the level without a new alert, and 69 clears it.
  // Falling from full to 85 is no alert either, but reaching 100 again is.
  expect(follow([79, 81, 75, 69, 81, 100, 85, 100].map(used))).toEqual([
    "ok",
    "warn!",
    "warn",
    "ok",
    "warn!",
    "full!",
    "warn",
    "full!",
  ]);
  // For money the direction is reversed: 5 itself already warns, 7 is not yet enough to clear it,
  // and 7.6 is.
  expect(follow([6, 5, 7, 7.6, 0].map(wallet))).toEqual(["ok", "warn!", "warn", "ok", "full!"]);
});

test("nothing warns where nothing counts", () => {
  expect(follow([wallet(0)], { walletMatters: false })).toEqual(["ok"]);
  // A threshold of 0 turns the warning off, even at 99%.
  expect(follow([used(99)], { warnPercent: 0 })).toEqual(["ok"]);
  // Without a limit, or with an unknown remainder, there is nothing to measure.
  expect(follow([allowance({ limit: null, remaining: 0 }), allowance({ remaining: null })])).toEqual([
    "ok",
    "ok",
  ]);
});

/**
 * On a subscription by default, so an empty wallet matters here just when a case says so.
 */
const account = (fields: Partial<Account>): Account => ({
  balanceUsd: 0,
  billingPolicy: "",
  plan: "",
  planKey: null,
  planName: null,
  planNames: null,
  isAdmin: false,
  billingMode: "subscription",
  quotaPlan: null,
  allowances: [],
  fetchedAt: 0,
  ...fields,
});

/**
 * Differs from `exhausted` in the enforcement alone, so differing results come from that field.
 */
const overflowing = allowance({ used: 100, remaining: 0, enforcement: "overflow_to_wallet" });
const exhausted = allowance({ used: 100, remaining: 0 });

// The check runs at time 1000, so a reset at exactly 1000 counts as past. A used-up quota that
// overflows blocks when the wallet is known to be empty, not when there is no wallet in the list.
test.each<[string, Partial<Account>, string | undefined]>([
  ["a used-up limit", { allowances: [exhausted] }, "quota"],
  ["a limit that has reset since", { allowances: [{ ...exhausted, resetsAt: 1000 }] }, undefined],
  ["an account without limits", { allowances: [exhausted], billingMode: "unlimited" }, undefined],
  ["a used-up quota with money left", { allowances: [overflowing, wallet(1)] }, undefined],
  ["a used-up quota and an empty wallet", { allowances: [overflowing, wallet(0)] }, "quota"],
  ["a used-up quota without a wallet", { allowances: [overflowing] }, undefined],
  ["an empty wallet that pays for all", { allowances: [wallet(0)], billingMode: "wallet" }, "wallet"],
  [
    "an empty wallet and keys of one's own",
    { allowances: [wallet(0)], billingMode: "wallet", connectionMode: "byok" },
    undefined,
  ],
])("%s blocks new work for: %s", (_, fields, reason) => {
  expect(allowanceBlock(account(fields), 1000)?.reason).toBe(reason);
});

test("the wallet counts once a quota flows over into it", () => {
  // The subscription doesn't draw on the wallet, so its balance of 0 is no concern. In the last
  // case an unlimited account stays unaffected even with an overflowing quota.
  expect(walletMatters(account({ allowances: [wallet(0)] }))).toBe(false);
  expect(walletMatters(account({ allowances: [overflowing] }))).toBe(true);
  expect(walletMatters(account({ billingMode: "unlimited", allowances: [overflowing] }))).toBe(false);
});

/*
 * Checks the name shown for a plan, the allowance put in the headline, and the summary of a
 * subscription. The builders below fill in a complete account, so each row states only the facts
 * it is about.
 */
import { expect, test } from "vitest";
import type { Account, Allowance } from "./account.ts";
import { headlineAllowance, planDisplayName, subscriptionInfo, subscriptionPercentLeft } from "./plan.ts";

/**
 * With the limit at 100, the used number is also the percentage. Overrides come last and don't
 * recompute what remains.
 */
const allowance = (id: string, used: number | null, more: Partial<Allowance> = {}): Allowance => ({
  id,
  kind: "requests",
  period: "day",
  limit: 100,
  used,
  remaining: used === null ? null : 100 - used,
  resetsAt: null,
  enforcement: "hard",
  ...more,
});
const wallet = (remaining: number) =>
  allowance("wallet", null, { kind: "usd", period: "none", limit: null, remaining });
const account = (more: Partial<Account> = {}): Account => ({
  balanceUsd: 5,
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
  ...more,
});

// A name from the gateway in the current language wins over the translated one. A German name
// alone doesn't help in English, so the key itself is shown. The code "PREMIUM" reads "Team" when
// the wallet pays and "Premium" otherwise. "toString" must not be found among the properties that
// every object inherits.
test.each<[Partial<Account>, string]>([
  [{ planKey: "team" }, "Team"],
  [{ planKey: "team", planNames: { en: "Crew" } }, "Crew"],
  [{ planKey: "ultra", planName: "Ultra" }, "Ultra"],
  [{ planKey: "ultra", planNames: { de: "Über" } }, "ultra"],
  [{ billingMode: "wallet", plan: "BASIC" }, "Starter"],
  [{ billingMode: "wallet", quotaPlan: "PREMIUM", plan: "BASIC" }, "Team"],
  [{ plan: "PREMIUM" }, "Premium"],
  [{ plan: "toString" }, "toString"],
])("%j is the plan %s", (facts, name) => {
  expect(planDisplayName(account(facts))).toBe(name);
});

const quota = (used: number) => allowance("month", used, { enforcement: "overflow_to_wallet" });

// The number is the warning percentage. At 80, a quota used to 70 percent leaves the wallet in
// front and one at 85 replaces it. 0 is treated as 100, so only a used-up quota does. A minute's
// limit must also reach 50 percent: 60 is hidden at 80, but shown at 30, where 50 is the bar.
test.each<[string, Partial<Account>, number, string | undefined]>([
  [
    "paying from the wallet shows it",
    { billingMode: "wallet", allowances: [quota(70), wallet(9)] },
    80,
    "wallet",
  ],
  ["… until a limit is near", { billingMode: "wallet", allowances: [quota(85), wallet(9)] }, 80, "month"],
  [
    "… which no limit is without warnings",
    { billingMode: "wallet", allowances: [quota(85), wallet(9)] },
    0,
    "wallet",
  ],
  ["… but one that is used up", { billingMode: "wallet", allowances: [quota(100), wallet(9)] }, 0, "month"],
  ["a used-up quota gives way to the wallet", { allowances: [quota(100), wallet(9)] }, 80, "wallet"],
  ["… unless that is empty too", { allowances: [quota(100), wallet(0)] }, 80, "month"],
  [
    "a minute's limit counts only when near",
    { allowances: [allowance("m", 60, { period: "minute" })] },
    80,
    undefined,
  ],
  ["… which a person may see otherwise", { allowances: [allowance("m", 60, { period: "minute" })] }, 30, "m"],
  ["nothing is limited", { billingMode: "unlimited", allowances: [quota(10)] }, 80, undefined],
])("%s", (_name, facts, warnPercent, id) => {
  expect(headlineAllowance(account(facts), warnPercent)?.id).toBe(id);
});

// 32 used of 100 leaves 68, compared loosely because the share is a fraction in between. An
// administrator has no summary, nor has an account without subscription allowances, and the
// percentage is then null too.
test("a subscription tells what is left of it", () => {
  const usage = allowance("subscription_usage", 32, { resetsAt: 7 });
  expect(subscriptionPercentLeft(subscriptionInfo(account({ allowances: [usage] })))).toBeCloseTo(68);
  expect(subscriptionInfo(account({ allowances: [usage] }))).toMatchObject({ overflow: false, resetsAt: 7 });
  expect(subscriptionInfo(account({ allowances: [usage], isAdmin: true }))).toBeNull();
  expect(subscriptionPercentLeft(subscriptionInfo(account()))).toBeNull();
});

/*
 * Checks the English texts about allowances against a fixed time and a plain dollar format. The
 * cases are variations of a used-up daily request limit and of a wallet, so each one shows which
 * field changes the wording.
 */
import { expect, test } from "vitest";
import type { Allowance } from "./account.ts";
import { alertMessage, allowanceUsage, blockMessage, resetText } from "./allowance-texts.ts";

/**
 * Noon in local time, so the expected clock times hold in whatever time zone the tests run.
 */
const now = new Date(2026, 0, 1, 12).getTime();
const minutes = (count: number) => now + count * 60_000;
/**
 * Doesn't round, so the expected amounts are exactly the numbers passed in.
 */
const money = (amount: number) => `$${amount}`;

const daily: Allowance = {
  id: "daily",
  kind: "requests",
  period: "day",
  limit: 1500,
  used: 1500,
  remaining: 0,
  resetsAt: minutes(30),
  enforcement: "hard",
};
const wallet: Allowance = {
  ...daily,
  id: "wallet",
  kind: "usd",
  period: "none",
  limit: null,
  remaining: 0.5,
};

test.each([
  [null, ""],
  [minutes(0), "should have reset by now"],
  [minutes(1), "in a few seconds"],
  [minutes(1.5), "in 2m (12:01 PM)"],
  [minutes(120), "in 2h (02:00 PM)"],
  [minutes(47 * 60 + 59), "in 47h 59m (11:59 AM)"],
  [minutes(48 * 60), "on January 3"],
])("a reset at %d is told as %j", (resetsAt, expected) => {
  // The rows sit on the edges: 1.5 minutes is the first to be counted in minutes and rounds up to
  // 2, while the clock still reads 12:01. At 48 hours the date takes over.
  expect(resetText(resetsAt, now)).toBe(expected);
});

test.each<[Partial<Allowance>, string]>([
  [{}, "1,500 / 1,500 requests"],
  [{ used: null }, "— / 1,500 requests"],
  [{ kind: "tokens", limit: 12_500_000, used: 1_234_567 }, "1.23M / 13M tokens"],
  [{ kind: "percent", used: 0.5 }, "0.5% used"],
  [{ kind: "usd", limit: 20, used: 5 }, "$5 / $20"],
  [{ limit: null }, "—"],
])("usage with %j reads %j", (fields, expected) => {
  // The percent row keeps the limit of 1500 but doesn't show it.
  expect(allowanceUsage({ ...daily, ...fields }, money)).toBe(expected);
});

test("a block says what is used up and what helps", () => {
  // The note on credits appears because this limit is both hard and daily.
  expect(blockMessage({ allowance: daily, reason: "quota" }, now, money)).toBe(
    "Daily requests limit reached (1,500 requests). Resets in 30m (12:30 PM). " +
      "Adding wallet credits does not bypass this limit.",
  );
  expect(blockMessage({ allowance: wallet, reason: "wallet" }, now, money)).toContain("run out ($0.5)");
});

test("an alert tells an overflowing quota from a hard limit", () => {
  // Without a reset time the sentence about it is left out.
  const quota: Allowance = { ...daily, enforcement: "overflow_to_wallet", resetsAt: null };
  expect(alertMessage({ id: "a", level: "full", allowance: quota }, now, money, 80)).toBe(
    "Your Daily requests quota is full. Further usage will be billed to your wallet balance.",
  );
  // 1300 of 1500 is about 87%, yet the text names the chosen threshold of 80.
  expect(alertMessage({ id: "a", level: "warn", allowance: { ...quota, used: 1300 } }, now, money, 80)).toBe(
    "80% of your Daily requests quota reached: 1,300 / 1,500 requests.",
  );
  expect(alertMessage({ id: "a", level: "warn", allowance: wallet }, now, money, 80)).toBe(
    "Your wallet balance is running low: $0.5 remaining.",
  );
});

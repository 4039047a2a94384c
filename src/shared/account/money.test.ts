/*
 * Checks the cost of calls, its display in the person's currency and language, and the ranges used
 * for statistics.
 */
import { afterEach, expect, test } from "vitest";
import { setLocale } from "../texts/translate.ts";
import { type CurrencyPreferences, costBucket, costUsd, formatMoney, toDisplayAmount } from "./money.ts";

// The locale is shared by the whole module, so the Arabic test would otherwise change the tests
// after it.
afterEach(() => setLocale("en"));

const model = { inputPerMillion: 2, outputPerMillion: 10, cachedInputPerMillion: 0.5 };

// In the first row 400 of the 1000 input tokens are cached, leaving 600 at full price: 1200 + 200
// + 1000, divided by a million, is 0.0024 dollars. Cached tokens beyond the input are cut to it,
// so 1500 count as 1000.
test.each([
  ["cached input is cheaper", model, [1000, 100, 400], (600 * 2 + 400 * 0.5 + 100 * 10) / 1e6],
  ["more cached than read", model, [1000, 0, 1500], (1000 * 0.5) / 1e6],
  ["a cached price that is no lower", { ...model, cachedInputPerMillion: 2 }, [1000, 0, 400], 2000 / 1e6],
  ["no cached price", { ...model, cachedInputPerMillion: null }, [1000, 0, 400], 2000 / 1e6],
  ["a free model", { ...model, inputPerMillion: 0, outputPerMillion: 0 }, [1000, 1000, 0], 0],
  ["no price", { ...model, outputPerMillion: null }, [1, 1, 0], null],
  ["no model", undefined, [1, 1, 0], null],
] as const)("the cost of a call with %s", (_, prices, [input, output, cached], expected) => {
  expect(costUsd(prices, input, output, cached)).toEqual(expected);
});

/**
 * A rate other than 1 shows that dollars are never converted.
 */
const dollars: CurrencyPreferences = { currency: "USD", usdRate: 30 };
const euros: CurrencyPreferences = { currency: "EUR", usdRate: 0.9 };

// The same 0.004 keeps its decimals as a cost but is rounded to cents for a wallet. Smallness is
// judged without the sign, so -0.005 keeps its third decimal.
test.each<[number | null, CurrencyPreferences, "cost" | "wallet", string]>([
  [1234.5, dollars, "cost", "$1,234.50"],
  [0.004, dollars, "cost", "$0.004"],
  [0.004, dollars, "wallet", "$0.00"],
  [-0.005, dollars, "cost", "-$0.005"],
  [0, dollars, "cost", "$0.00"],
  [10, euros, "cost", "€9.00"],
  [null, dollars, "cost", "—"],
  [Number.NaN, dollars, "cost", "—"],
])("%d in %j as %s reads %s", (amount, preferences, kind, expected) => {
  expect(formatMoney(amount, preferences, kind)).toBe(expected);
});

test("in Arabic the dollar sign stays behind its letters", () => {
  setLocale("ar");
  expect(formatMoney(18.4, dollars)).toBe("\u200f18.40\u00a0US$\u200e");
});

// 2.346 becomes 234.6 cents, rounded to 235. The euro row gives 1500 * 0.9 = 1350, without a
// grouping comma.
test("an input field gets whole cents in the language's way of writing", () => {
  expect(toDisplayAmount(2.346, dollars, "en-US")).toBe("2.35");
  expect(toDisplayAmount(2.346, dollars, "de-DE")).toBe("2,35");
  expect(toDisplayAmount(1500, euros, "en-US")).toBe("1350");
});

// The upper end of a range belongs to the next one, so exactly 0.01 is no longer "<0.01".
test.each([
  [null, "0"],
  [-1, "0"],
  [0.009, "<0.01"],
  [0.01, "0.01-0.1"],
  [0.1, "0.1-1"],
  [10, "10+"],
])("a cost of %d is told as %s", (amount, expected) => {
  expect(costBucket(amount)).toBe(expected);
});

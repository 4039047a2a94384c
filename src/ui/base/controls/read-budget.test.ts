/*
 * Checks how a typed budget becomes dollars or an error text, with dollars and with lira at 40 to
 * the dollar.
 */
import { expect, test } from "vitest";
import type { CurrencyPreferences } from "../../../shared/account/money.ts";
import { readBudget } from "./read-budget.ts";

const dollars: CurrencyPreferences = { currency: "USD", usdRate: 40 };
const lira: CurrencyPreferences = { currency: "TRY", usdRate: 40 };
const invalid = "Enter a valid amount.";
const empty = "Enter an amount or choose “No budget”.";

// "100" in lira is 100 / 40 = 2.5 dollars. "1.234,5" is read as 1234.5 and exceeds the maximum. "
// € " has nothing left without its symbol and spaces, so it is empty rather than invalid.
test.each([
  ["12,5", dollars, { amountUsd: 12.5 }],
  ["$ 7", dollars, { amountUsd: 7 }],
  ["100", lira, { amountUsd: 2.5 }],
  ["1.234,5", dollars, { error: "Must be between $0.01 and $1,000." }],
  ["0", dollars, { error: "Must be between $0.01 and $1,000." }],
  ["0.3", lira, { error: "Must be between ₺0.4 and ₺40,000." }],
  ["abc", dollars, { error: invalid }],
  ["Infinity", dollars, { error: invalid }],
  [" € ", dollars, { error: empty }],
])("a budget typed as %j", (text, preferences, result) => {
  expect(readBudget(text, preferences)).toEqual(result);
});

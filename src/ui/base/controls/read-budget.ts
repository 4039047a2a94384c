/*
 * Turns typed text into a dollar amount or a translated error. The limits are converted to the
 * displayed currency and compared there; only an accepted amount is divided back into dollars.
 */
import {
  type CurrencyPreferences,
  currencySymbol,
  displayCurrencyRate,
} from "../../../shared/account/money.ts";
import { maxBudgetUsd, minBudgetUsd } from "../../../shared/settings/preferences.ts";
import { bcp47Tag, translate } from "../../../shared/texts/translate.ts";

export type ReadBudget = { readonly amountUsd: number } | { readonly error: string };

/** Reads an amount as the person typed it, in the currency that they see. */
export function readBudget(text: string, preferences: CurrencyPreferences): ReadBudget {
  // A symbol is dropped without being interpreted: the currency comes from `preferences` alone.
  const digits = text.replaceAll(/[\s$₺€]/g, "");
  // With a comma, dots group the digits.
  const plain = digits.includes(",") ? digits.replaceAll(".", "").replace(",", ".") : digits;
  // Has to come before `Number`, which turns an empty string into 0 and would lead to the range
  // error.
  if (plain === "") return { error: translate("panel.budget.emptyError") };
  const amount = Number(plain);
  if (!Number.isFinite(amount)) return { error: translate("panel.budget.invalidError") };

  const rate = displayCurrencyRate(preferences);
  // The bounds are rounded inwards, so an amount equal to a bound named in the message is
  // accepted.
  const min = Math.ceil(minBudgetUsd * rate * 100) / 100;
  const max = Math.floor(maxBudgetUsd * rate);
  if (amount < min || amount > max) {
    const write = (bound: number) => `${currencySymbol(preferences)}${bound.toLocaleString(bcp47Tag())}`;
    return { error: translate("panel.budget.rangeError", { min: write(min), max: write(max) }) };
  }
  return { amountUsd: Math.round((amount / rate) * 10_000) / 10_000 };
}

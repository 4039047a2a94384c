import { memoize } from "../memoize.ts";
import type { Preferences } from "../settings/preferences.ts";
import { bcp47Tag } from "../texts/translate.ts";
import type { Model } from "./models.ts";

/** All amounts are US dollars. Only where one is shown does it become the person's currency. */
export type CurrencyPreferences = Pick<Preferences, "currency" | "usdRate">;

type Prices = Pick<Model, "inputPerMillion" | "outputPerMillion" | "cachedInputPerMillion">;

/** What a call cost, or null without a price. The input includes the tokens that were read from a cache. */
export function costUsd(
  model: Prices | null | undefined,
  inputTokens: number,
  outputTokens: number,
  cachedInputTokens = 0,
): number | null {
  if (!model || model.inputPerMillion === null || model.outputPerMillion === null) return null;
  const { inputPerMillion, outputPerMillion, cachedInputPerMillion } = model;
  const isCheaper = cachedInputPerMillion !== null && cachedInputPerMillion < inputPerMillion;
  const cached = isCheaper ? Math.min(cachedInputTokens, inputTokens) : 0;
  const cachedPrice = cachedInputPerMillion ?? inputPerMillion;
  const total =
    (inputTokens - cached) * inputPerMillion + cached * cachedPrice + outputTokens * outputPerMillion;
  return total / 1_000_000;
}

/** Memoized: money is formatted many times in every render of the statistics. */
const moneyFormat = memoize((tag: string) =>
  memoize((currency: string) =>
    memoize(
      (maximumFractionDigits: number) =>
        new Intl.NumberFormat(tag, {
          style: "currency",
          currency,
          minimumFractionDigits: 2,
          maximumFractionDigits,
        }),
    ),
  ),
);

/** Costs below a cent keep up to four decimals; the amounts of a wallet never do. */
export function formatMoney(
  amountUsd: number | null | undefined,
  preferences: CurrencyPreferences,
  kind: "cost" | "wallet" = "cost",
): string {
  if (!Number.isFinite(amountUsd)) return "—";
  const amount = Number(amountUsd) * displayCurrencyRate(preferences);
  const isTiny = kind === "cost" && amount !== 0 && Math.abs(amount) < 0.01;
  const text = moneyFormat(bcp47Tag())(preferences.currency)(isTiny ? 4 : 2).format(amount);
  // Within Arabic text the last sign would move to the front, and "US$" read "$US".
  return text.replace(/(?<=US)\$$/, "$$\u200e");
}

export const displayCurrencyRate = ({ currency, usdRate }: CurrencyPreferences): number =>
  currency === "USD" ? 1 : usdRate || 1;

const currencySymbols: Readonly<Record<CurrencyPreferences["currency"], string>> = {
  USD: "$",
  TRY: "₺",
  EUR: "€",
};

export const currencySymbol = ({ currency }: CurrencyPreferences): string => currencySymbols[currency];

/** The amount as it stands in an input field: whole cents, no symbol and no grouping. */
export function toDisplayAmount(
  amountUsd: number,
  preferences: CurrencyPreferences,
  tag: string = bcp47Tag(),
): string {
  const text = String(Math.round(amountUsd * displayCurrencyRate(preferences) * 100) / 100);
  return writesComma(tag) ? text.replace(".", ",") : text;
}

const writesComma = memoize((tag: string) => new Intl.NumberFormat(tag).format(1.1).includes(","));

/** The cost range that anonymous statistics report. */
export function costBucket(amountUsd: number | null | undefined): string {
  if (!Number.isFinite(amountUsd) || Number(amountUsd) <= 0) return "0";
  const buckets = [
    [0.01, "<0.01"],
    [0.1, "0.01-0.1"],
    [1, "0.1-1"],
    [10, "1-10"],
  ] as const;
  return buckets.find(([end]) => Number(amountUsd) < end)?.[1] ?? "10+";
}

import { memoize } from "../memoize.ts";
import { bcp47Tag, translate } from "./translate.ts";

const numberFormat = memoize((tag: string) => new Intl.NumberFormat(tag));
const oneDecimalFormat = memoize((tag: string) => new Intl.NumberFormat(tag, { maximumFractionDigits: 1 }));
const twoDecimalFormat = memoize((tag: string) => new Intl.NumberFormat(tag, { maximumFractionDigits: 2 }));
const percentFormat = memoize((tag: string) => new Intl.NumberFormat(tag, { style: "percent" }));
const smallPercentFormat = memoize(
  (tag: string) => new Intl.NumberFormat(tag, { style: "percent", maximumFractionDigits: 1 }),
);

/** With the grouping of the interface's language. */
export const formatLocaleNumber = (value: number): string => numberFormat(bcp47Tag()).format(value);

/** Large counts are shown in millions: "1.23M", "13M". */
export function formatCount(value: number): string {
  if (value < 1_000_000) return formatLocaleNumber(Math.round(value));
  const millions = value / 1_000_000;
  const shown =
    value < 10_000_000
      ? twoDecimalFormat(bcp47Tag()).format(millions)
      : formatLocaleNumber(Math.round(millions));
  return translate("core.allowances.countMillion", { value: shown });
}

/** "1.5K", "150K", "2.5M": how many tokens, roughly. */
export function formatTokens(count: number): string {
  const size = Math.abs(count);
  if (size < 1_000) return formatLocaleNumber(Math.round(count));
  if (size < 1_000_000) {
    const thousands = count / 1_000;
    const value =
      size < 100_000
        ? oneDecimalFormat(bcp47Tag()).format(thousands)
        : formatLocaleNumber(Math.round(thousands));
    return translate("core.stats.tokensThousand", { value });
  }
  const [unit, key] =
    size < 1_000_000_000
      ? ([1_000_000, "core.stats.tokensMillion"] as const)
      : ([1_000_000_000, "core.stats.tokensBillion"] as const);
  return translate(key, { value: twoDecimalFormat(bcp47Tag()).format(count / unit) });
}

/** A share from 0 to 100. Less than one percent keeps a decimal, so that it does not look like nothing. */
export function formatPercent(percent: number): string {
  const format = percent > 0 && percent < 1 ? smallPercentFormat : percentFormat;
  return format(bcp47Tag()).format(percent / 100);
}

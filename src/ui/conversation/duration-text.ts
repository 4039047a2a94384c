/*
 * Writes milliseconds as seconds with one decimal in the current language, so 1,234 reads "1.2s"
 * in English.
 */
import { memoize } from "../../shared/memoize.ts";
import { bcp47Tag, translate } from "../../shared/texts/translate.ts";

/**
 * Kept for each language tag, because making a number format is slow.
 */
const oneDecimal = memoize(
  (tag: string) =>
    new Intl.NumberFormat(tag, { minimumFractionDigits: 1, maximumFractionDigits: 1, useGrouping: false }),
);

/** "1.2s" */
export const durationText = (ms: number): string =>
  translate("panel.thread.durationSeconds", { seconds: oneDecimal(bcp47Tag()).format(ms / 1000) });

/*
 * Renders two signed counts, formatted for the locale, from its props alone.
 */
import { formatLocaleNumber } from "../../../shared/texts/numbers.ts";
import styles from "./line-counts.module.css";

/** How many lines were added and removed. */
export function LineCounts({ added, removed }: { readonly added: number; readonly removed: number }) {
  // `dir` keeps each sign before its number in right-to-left windows too; a count of zero is still
  // drawn.
  return (
    <span className={styles.counts} dir="ltr">
      <span className={styles.added}>+{formatLocaleNumber(added)}</span>
      <span className={styles.removed}>−{formatLocaleNumber(removed)}</span>
    </span>
  );
}

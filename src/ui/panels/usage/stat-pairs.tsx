/*
 * Lays out labels and values as a description list: `StatPairs` renders the `dl`, and a `StatPair`
 * is a `div` holding `dt` and `dd`, so it belongs directly inside `StatPairs`.
 */
import type { ReactNode } from "react";
import { joinClasses } from "../../base/join-classes.ts";
import styles from "./usage.module.css";

/** A grid of `StatPair`s, with as many columns as fit. */
export function StatPairs({ isWide, children }: { readonly isWide?: boolean; readonly children: ReactNode }) {
  return <dl className={joinClasses(styles.pairs, isWide && styles.wide)}>{children}</dl>;
}

interface StatPairProps {
  readonly label: string;
  readonly value: string;
  readonly title?: string;
}

export function StatPair({ label, value, title }: StatPairProps) {
  return (
    <div title={title}>
      <dt>{label}</dt>
      <dd>{value}</dd>
    </div>
  );
}

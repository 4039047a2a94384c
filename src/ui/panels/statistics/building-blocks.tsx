/*
 * Supplies the presentational pieces that statistics panels are assembled from: cards in a
 * description list, titled sections, a radio choice, spend rows and notes. They keep no figures of
 * their own. Values arrive as finished text, except for a row's cost and bar share, which the row
 * itself turns into text and a width. A caller gets such shares by building a scaling function
 * from its whole set of figures and then applying it to each one.
 */
import { type ReactNode, useId } from "react";
import { Dot } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./building-blocks.module.css";
import { formatCost } from "./statistics-metrics.ts";

/**
 * The children should be cards, because each card renders a `dt` and `dd` group that is only valid
 * inside this `dl`.
 */
export function StatCards({ children }: { readonly children: ReactNode }) {
  return <dl className={styles.cards}>{children}</dl>;
}

interface StatCardProps {
  readonly label: string;
  readonly value: string;
  /**
   * Accepts false so that a caller can write `runs > 0 && text`. False, undefined and an empty
   * text all leave the second `dd` out.
   */
  readonly hint?: string | false;
  readonly isAccent?: boolean;
  readonly isLive?: boolean;
}

export function StatCard({ label, value, hint, isAccent, isLive }: StatCardProps) {
  const { t } = useLocale();
  return (
    <div className={joinClasses(styles.card, isAccent && styles.accent)}>
      <dt title={isLive ? t("panel.stats.currentlyRunningTitle") : undefined}>
        {label}
        {isLive && <Dot state="running" label={t("panel.thread.runningAria")} />}
      </dt>
      <dd className={styles.value}>{value}</dd>
      {hint && <dd className={styles.hint}>{hint}</dd>}
    </div>
  );
}

interface SectionProps {
  readonly title: string;
  /** Beside the title. */
  readonly aside?: string;
  /** At the end of the title's line. */
  readonly control?: ReactNode;
  readonly isWarning?: boolean;
  readonly children: ReactNode;
}

/**
 * The title is also the accessible name of the section, so it should make sense when read without
 * the content below it.
 */
export function Section({ title, aside, control, isWarning, children }: SectionProps) {
  return (
    <section className={joinClasses(styles.section, isWarning && styles.warning)} aria-label={title}>
      <div className={styles.head}>
        <h3>{title}</h3>
        <span className={styles.aside}>{aside}</span>
        {control}
      </div>
      {children}
    </section>
  );
}

interface ChipsProps<Value> {
  readonly label: string;
  readonly values: readonly Value[];
  readonly value: Value;
  /**
   * `NoInfer` leaves `Value` to be inferred from `values` and `value`, so that a callback with a
   * wider parameter can't loosen the type.
   */
  labelOf(value: NoInfer<Value>): string;
  onChange(value: NoInfer<Value>): void;
}

/** A choice of one among a few. */
export function Chips<Value extends string>({ label, values, value, labelOf, onChange }: ChipsProps<Value>) {
  // Gives each instance its own radio group. With a shared name the browser would treat two sets
  // of chips as one and uncheck the first when the second is used.
  const name = useId();
  return (
    <div role="radiogroup" aria-label={label} className={styles.chips}>
      {values.map((each) => (
        <label key={each}>
          <input type="radio" name={name} checked={each === value} onChange={() => onChange(each)} />
          {labelOf(each)}
        </label>
      ))}
    </div>
  );
}

interface SpendRowProps {
  readonly name: string;
  readonly details: string;
  readonly cost: number | null;
  /** The length of its bar, from 0 to 1. */
  readonly share?: number;
  readonly title?: string;
  readonly detailsTitle?: string;
  /** Makes the row a button. */
  onOpen?(): void;
}

export function SpendRow({ name, details, cost, share, title, detailsTitle, onOpen }: SpendRowProps) {
  // Without `onOpen` the row is a plain `div`, so that keyboard users don't stop at a button that
  // does nothing.
  const Row = onOpen ? "button" : "div";
  return (
    <Row className={styles.row} title={title} onClick={onOpen}>
      <OneLine kind="name" className={styles.name}>
        {name}
      </OneLine>
      <span className={styles.details} title={detailsTitle}>
        {details}
      </span>
      <span className={styles.cost}>{formatCost(cost)}</span>
      {share !== undefined && <span className={styles.bar} style={{ width: `${share * 100}%` }} />}
    </Row>
  );
}

/** Returns a function that gives a figure's share of the largest one. */
export function shareOfLargest(figures: readonly number[]): (figure: number) => number {
  // The floor keeps the divisor above zero when the list is empty or holds only zeros. For the
  // figures 2 and 8 the largest is 8, so 2 gives 0.25 and 8 gives 1.
  const largest = Math.max(0.0001, ...figures);
  return (figure) => figure / largest;
}

export function Note({ children }: { readonly children: ReactNode }) {
  return <p className={styles.note}>{children}</p>;
}

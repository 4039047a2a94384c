/*
 * Draws the clickable headers that stand for a turn's folded steps or for a cluster of tool calls.
 * Both build their own summary and share one button and one failure count. Neither keeps the open
 * state: it comes in as a prop, and a click just reports back through `onToggle`.
 */
import type { ReactNode } from "react";
import { formatLocaleNumber } from "../../../shared/texts/numbers.ts";
import { DisclosureChevron } from "../../base/controls/disclosure-chevron.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./step-headers.module.css";
import { clusterText, workedForText } from "./step-texts.ts";
import type { StepFoldGroup, ToolCluster } from "./thread-units.ts";

interface HeaderProps {
  readonly isOpen: boolean;
  readonly onToggle: () => void;
}

/** Stands for the work of a finished turn. */
export function StepFold({ group, ...header }: HeaderProps & { readonly group: StepFoldGroup }) {
  const { t } = useLocale();
  const { durationMs, steps, errors } = group;
  // The duration is null when the turn's message lacks a start or an end time, or ends before it
  // starts; the number of steps is told instead. A duration of 0 still counts as one.
  return (
    <Header {...header} className={styles.fold}>
      {durationMs === null ? t("panel.thread.stepFold.steps", { count: steps }) : workedForText(durationMs)}
      <Failures count={errors} />
    </Header>
  );
}

/** Sums up tool calls that followed each other. */
export function StepCluster({ cluster, ...header }: HeaderProps & { readonly cluster: ToolCluster }) {
  // Called for its effect as a hook: the text and number helpers below get no locale from here, so
  // this is the component's one tie to it.
  useLocale();
  const { added, removed, errors } = cluster;
  return (
    <Header {...header}>
      <span className={styles.text}>{clusterText(cluster)}</span>
      {added > 0 && <span className={styles.added}>+{formatLocaleNumber(added)}</span>}
      {removed > 0 && <span className={styles.removed}>−{formatLocaleNumber(removed)}</span>}
      <Failures count={errors} />
    </Header>
  );
}

function Header({
  isOpen,
  onToggle,
  className,
  children,
}: HeaderProps & { readonly className?: string | undefined; readonly children: ReactNode }) {
  return (
    <button
      type="button"
      className={joinClasses(styles.header, className)}
      aria-expanded={isOpen}
      onClick={onToggle}
    >
      {children}
      <DisclosureChevron className={styles.chevron} />
    </button>
  );
}

function Failures({ count }: { readonly count: number }) {
  const { t } = useLocale();
  // Zero failures leave no trace, not even the separating dot.
  if (count === 0) return null;
  return <span className={styles.failures}>· {t("panel.thread.stepFold.errors", { count })}</span>;
}

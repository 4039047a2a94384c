import type { ReactNode } from "react";
import { joinClasses } from "../join-classes.ts";
import styles from "./marks.module.css";

export type Tone = "neutral" | "accent" | "warning" | "danger";

/** A short state in words, such as "Connected". */
export function Pill({ tone = "neutral", children }: { readonly tone?: Tone; readonly children: ReactNode }) {
  return <span className={joinClasses(styles.pill, styles[tone])}>{children}</span>;
}

/** The kind of a thing, such as "stdio", set beside its name. */
export function Tag({ isCode, children }: { readonly isCode?: boolean; readonly children: ReactNode }) {
  return <span className={joinClasses(styles.tag, isCode && styles.code)}>{children}</span>;
}

export function CountBadge({ count }: { readonly count: number }) {
  return <span className={styles.badge}>{count}</span>;
}

export type DotState = "running" | "waiting" | "unread" | "done" | "on" | "off" | "error";

/** A coloured dot; `label` says the same to a screen reader and on hover. */
export function Dot({ state, label }: { readonly state: DotState; readonly label?: string }) {
  return (
    <span
      className={joinClasses(styles.dot, styles[state])}
      {...(label ? { role: "img", "aria-label": label, title: label } : { "aria-hidden": true })}
    />
  );
}

export interface KeyCapProps {
  readonly isModifier?: boolean;
  /** Hides it from screen readers, where something around it says the same. */
  readonly isHidden?: boolean;
  readonly children: ReactNode;
}

/** One key of a combination; the modifier keys are drawn a little quieter. */
export function KeyCap({ isModifier, isHidden, children }: KeyCapProps) {
  return (
    <kbd aria-hidden={isHidden} className={joinClasses(styles.key, isModifier && styles.modifier)}>
      {children}
    </kbd>
  );
}

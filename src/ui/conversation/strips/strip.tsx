/*
 * Gives the strips their common frame: a labelled section, and a head whose button opens and
 * closes what is below. Neither part holds state; the strip that uses them keeps `isOpen` and
 * leaves its content out when closed.
 */
import type { ReactNode } from "react";
import { ChevronDownIcon, type Icon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import styles from "./strip.module.css";

/** Something about the task that stands between its conversation and the composer. */
export function Strip({
  label,
  isStrong,
  children,
}: {
  readonly label: string;
  readonly isStrong?: boolean;
  readonly children: ReactNode;
}) {
  return (
    <section aria-label={label} className={joinClasses(styles.strip, isStrong && styles.strong)}>
      {children}
    </section>
  );
}

export interface StripHeadProps {
  readonly icon: Icon;
  readonly isOpen: boolean;
  onToggle(): void;
  /** Stands beside what opens and closes the strip. */
  readonly actions?: ReactNode;
  readonly children: ReactNode;
}

/**
 * The children are part of the toggle button, so they should be plain content. Buttons belong in
 * `actions`, which stands outside it, because HTML allows no button within a button.
 */
export function StripHead({ icon: StripIcon, isOpen, onToggle, actions, children }: StripHeadProps) {
  return (
    <div className={styles.head}>
      <button type="button" className={styles.toggle} aria-expanded={isOpen} onClick={onToggle}>
        <StripIcon size={15} />
        {children}
        <ChevronDownIcon size={13} className={styles.chevron} />
      </button>
      {actions}
    </div>
  );
}

import type { ReactNode } from "react";
import { Button, type ButtonProps } from "../../base/controls/button.tsx";
import { AlertIcon, ChevronDownIcon, ChevronRightIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import styles from "./card-parts.module.css";

/** What is wrong with an item, among its details. */
export function CardProblem({
  tone,
  children,
}: {
  readonly tone: "warning" | "danger";
  readonly children: ReactNode;
}) {
  return (
    <p className={joinClasses(styles.problem, styles[tone], "selectable")}>
      <AlertIcon size={13} />
      <span>{children}</span>
    </p>
  );
}

/** Folds an item's `SubList` open or shut. */
export function FoldButton({ isOpen, ...props }: ButtonProps & { readonly isOpen: boolean }) {
  const Chevron = isOpen ? ChevronDownIcon : ChevronRightIcon;
  return <Button isSmall look="quiet" aria-expanded={isOpen} icon={<Chevron size={13} />} {...props} />;
}

/** The parts of one item, such as the tools of a server. */
export function SubList({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <ul aria-label={label} className={styles.subList}>
      {children}
    </ul>
  );
}

export function SubRow({ action, children }: { readonly action?: ReactNode; readonly children: ReactNode }) {
  return (
    <li className={styles.subRow}>
      <div>{children}</div>
      {action}
    </li>
  );
}

/** A command or a file's text, shown whole. */
export function CodeBlock({ children }: { readonly children: string }) {
  return (
    <pre dir="ltr" className={joinClasses(styles.code, "selectable")}>
      {children}
    </pre>
  );
}

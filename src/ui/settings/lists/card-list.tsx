import type { ReactNode } from "react";
import { IconButton } from "../../base/controls/button.tsx";
import { PencilIcon, TrashIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import styles from "./card-list.module.css";

export function CardList({ label, children }: { readonly label?: string; readonly children: ReactNode }) {
  return (
    <ul aria-label={label} className={styles.list}>
      {children}
    </ul>
  );
}

export interface CardProps {
  /** An icon or a status `Dot`. */
  readonly icon?: ReactNode;
  readonly title: ReactNode;
  /** `Tag`s and `Pill`s beside the title. */
  readonly badges?: ReactNode;
  /** `CardDetail` lines below the title. */
  readonly details?: ReactNode;
  /** Small buttons, a switch and icon buttons at the end of the row. */
  readonly actions?: ReactNode;
  /** For an item that is switched off. */
  readonly isDimmed?: boolean | undefined;
  /** Full-width content below the row, such as a `ResultLine`. */
  readonly children?: ReactNode;
}

/** One item of a `CardList`. */
export function Card({ icon, title, badges, details, actions, isDimmed, children }: CardProps) {
  return (
    <li className={joinClasses(styles.card, isDimmed && styles.dimmed)}>
      <div className={styles.row}>
        {icon && <span className={styles.icon}>{icon}</span>}
        <div className={styles.text}>
          <div className={styles.titleLine}>
            <strong>{title}</strong>
            {badges}
          </div>
          {details}
        </div>
        {actions && <div className={styles.actions}>{actions}</div>}
      </div>
      {children}
    </li>
  );
}

export function CardDetail({ children }: { readonly children: ReactNode }) {
  return <p className={styles.detail}>{children}</p>;
}

/** For a path or a command. */
export function CardCode({ children }: { readonly children: string }) {
  return (
    <OneLine kind="code" className={joinClasses(styles.detail, styles.code, "selectable")}>
      {children}
    </OneLine>
  );
}

interface CardButtonProps {
  /** The accessible name, which names the item. */
  readonly label: string;
  /** The tooltip. */
  readonly hint?: string;
  readonly disabled?: boolean;
  onClick(): void;
}

export const EditButton = (props: CardButtonProps) => (
  <IconButton {...props}>
    <PencilIcon size={14} />
  </IconButton>
);

export const RemoveButton = (props: CardButtonProps) => (
  <IconButton {...props}>
    <TrashIcon size={14} />
  </IconButton>
);

/*
 * Gives the menus of the composer their common parts: a row that is a real button, a separator, a
 * note and a heading. They hold no state; what a row does and whether it is chosen comes from the
 * caller.
 */
import type { ButtonHTMLAttributes, ReactNode } from "react";
import { CheckIcon } from "../../base/controls/icons.tsx";
import { menuItem } from "../../base/controls/menu-keys.ts";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import styles from "./menu-rows.module.css";

export interface MenuRowProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  readonly icon?: ReactNode;
  readonly label: string;
  /** A second line below the label. */
  readonly note?: ReactNode;
  /** Stands at the end of the row. */
  readonly end?: ReactNode;
  /**
   * Only draws the check mark. The caller has to set aria-checked or aria-selected to match.
   */
  readonly isChosen?: boolean;
  readonly isIndented?: boolean;
}

/** A row of a popover that takes the focus itself. */
export function MenuRow({ icon, label, note, end, isChosen, isIndented, className, ...rest }: MenuRowProps) {
  // The rest comes after the defaults, so a caller can replace the role, as the check box and
  // radio rows do. The class name is taken out first and joined, or it would replace the row's own
  // styles.
  return (
    <button
      type="button"
      role="menuitem"
      {...menuItem}
      className={joinClasses(styles.row, isIndented && styles.indented, className)}
      {...rest}
    >
      {icon && <span className={styles.icon}>{icon}</span>}
      <span className={styles.texts}>
        <OneLine kind="name">{label}</OneLine>
        {note && <span className={styles.note}>{note}</span>}
      </span>
      {end}
      {isChosen && <CheckIcon size={15} className={styles.check} />}
    </button>
  );
}

export const MenuSeparator = () => <hr className={styles.separator} />;

export const MenuNote = ({ children }: { readonly children: ReactNode }) => (
  <p className={styles.remark}>{children}</p>
);

export const MenuHeading = ({ children }: { readonly children: ReactNode }) => (
  <div className={styles.heading}>{children}</div>
);

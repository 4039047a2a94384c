import type { InputHTMLAttributes } from "react";
import { SearchIcon } from "../../base/controls/icons.tsx";
import { menuItem } from "../../base/controls/menu-keys.ts";
import styles from "./search-field.module.css";

/** Stands above a list in a popover; the arrow keys lead from it into the list. */
export function SearchField(props: InputHTMLAttributes<HTMLInputElement>) {
  return (
    <div className={styles.search}>
      <SearchIcon size={14} />
      <input type="text" spellCheck={false} autoComplete="off" {...menuItem} {...props} />
    </div>
  );
}

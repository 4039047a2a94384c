import type { ReactNode } from "react";
import styles from "./rows.module.css";

/** Below a field: its error, or else its hint. */
export function FieldNote({ id, error, hint }: { id?: string; error: string; hint?: ReactNode }) {
  if (error) {
    return (
      <p id={id} role="alert" className={styles.error}>
        {error}
      </p>
    );
  }
  return hint ? (
    <p id={id} className={styles.hint}>
      {hint}
    </p>
  ) : null;
}

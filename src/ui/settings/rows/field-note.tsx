import type { ReactNode } from "react";
import styles from "./rows.module.css";

/** Below a field: what is wrong with it, or else what helps to fill it in. */
export function FieldNote({ id, error, hint }: { id: string; error: string; hint?: ReactNode }) {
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

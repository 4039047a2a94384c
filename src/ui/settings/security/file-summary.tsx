import type { ReactNode } from "react";
import styles from "./security.module.css";

/** One line about a file: what it holds, then its path, cut to fit. */
export function FileSummary({
  path,
  children,
}: {
  readonly path: string | undefined;
  readonly children: ReactNode;
}) {
  return (
    <p className={styles.summary}>
      <span>{children}</span>
      {path && (
        <span title={path} className={styles.path}>
          · <bdi dir="ltr">{path}</bdi>
        </span>
      )}
    </p>
  );
}

import type { ReactNode } from "react";
import { OneLine } from "../../base/controls/one-line.tsx";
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
      <span>
        {children}
        {path && " ·"}
      </span>
      {path && (
        <OneLine kind="path" className={styles.path}>
          {path}
        </OneLine>
      )}
    </p>
  );
}

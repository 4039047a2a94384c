import type { FileChange } from "../../../shared/projects/changes.ts";
import { LineCounts } from "../../base/controls/line-counts.tsx";
import styles from "./details.module.css";

/** The status letter, path and line counts of a changed file, as cells of a row. */
export function ChangedFile({ file }: { readonly file: FileChange }) {
  const { status, path, additions, deletions } = file;
  return (
    <>
      <span className={styles.status} data-status={status}>
        {status}
      </span>
      <span className={styles.path} title={path}>
        <bdi dir="ltr">{path}</bdi>
      </span>
      <LineCounts added={additions} removed={deletions} />
    </>
  );
}

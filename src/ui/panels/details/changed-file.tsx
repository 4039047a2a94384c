import type { FileChange } from "../../../shared/projects/changes.ts";
import { LineCounts } from "../../base/controls/line-counts.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import styles from "./details.module.css";

/** The status letter, path and line counts of a changed file, as cells of a row. */
export function ChangedFile({ file }: { readonly file: FileChange }) {
  const { status, path, additions, deletions } = file;
  return (
    <>
      <span className={styles.status} data-status={status}>
        {status}
      </span>
      <OneLine kind="path" className={styles.path}>
        {path}
      </OneLine>
      <LineCounts added={additions} removed={deletions} />
    </>
  );
}

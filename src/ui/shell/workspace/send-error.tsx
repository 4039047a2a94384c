import { useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./composer-column.module.css";

/** Why the last message was not sent, or the last task not started. */
export function SendError() {
  const sendError = useWorkbenchState((state) => state.sendError);
  if (!sendError) return null;
  return (
    <p role="alert" className={styles.error}>
      {sendError}
    </p>
  );
}

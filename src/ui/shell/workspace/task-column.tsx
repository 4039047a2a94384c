import styles from "./composer-column.module.css";
import { SendError } from "./send-error.tsx";
import { TaskComposer } from "./task-composer.tsx";

/** What stands below a task's conversation. */
export function TaskColumn({ threadId }: { readonly threadId: string }) {
  return (
    <div className={styles.column}>
      <SendError />
      <TaskComposer threadId={threadId} />
    </div>
  );
}

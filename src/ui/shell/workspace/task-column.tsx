import type { Ref } from "react";
import type { ComposerHandle } from "../../conversation/composer/composer.tsx";
import styles from "./composer-column.module.css";
import { SendError } from "./send-error.tsx";
import { TaskComposer } from "./task-composer.tsx";

export interface TaskColumnProps {
  readonly threadId: string;
  readonly composer?: Ref<ComposerHandle>;
}

/** What stands below a task's conversation. */
export function TaskColumn({ threadId, composer }: TaskColumnProps) {
  return (
    <div className={styles.column}>
      <SendError />
      <TaskComposer ref={composer} threadId={threadId} />
    </div>
  );
}

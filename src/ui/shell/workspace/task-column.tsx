/*
 * Stacks the strips for sub-agents, plan and queue over a column with the send error, the
 * connection banner and the message box. Each part reads the workbench state itself, so only the
 * thread's id and the composer ref are passed down.
 */
import type { Ref } from "react";
import type { ComposerHandle } from "../../conversation/composer/composer.tsx";
import styles from "./composer-column.module.css";
import { SendError } from "./send-error.tsx";
import { TaskComposer } from "./task-composer.tsx";
import { TaskConnection, TaskPlan, TaskQueue, TaskSubagents } from "./task-strips.tsx";

export interface TaskColumnProps {
  readonly threadId: string;
  /**
   * Filled by the message box, so that the owner can hand it files.
   */
  readonly composer?: Ref<ComposerHandle>;
}

/** What stands below a task's conversation. */
export function TaskColumn({ threadId, composer }: TaskColumnProps) {
  return (
    <>
      <div className={styles.strips}>
        <TaskSubagents threadId={threadId} />
        <TaskPlan threadId={threadId} />
        <TaskQueue threadId={threadId} />
      </div>
      <div className={styles.column}>
        <SendError />
        <TaskConnection threadId={threadId} />
        <TaskComposer ref={composer} threadId={threadId} />
      </div>
    </>
  );
}

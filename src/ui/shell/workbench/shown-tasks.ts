/** Which tasks the application's windows show. */
export interface ShownTasks {
  /** This window shows the task from now on, in place of the one before. */
  show(threadId: string | undefined): void;
  /** Whether any window shows it. */
  isShown(threadId: string): Promise<boolean>;
}

const lockName = (threadId: string) => `shown-task:${threadId}`;

/**
 * Each window holds a Web Lock for its task, which the browser releases when the window closes or crashes.
 */
export function createShownTasks(locks: LockManager): ShownTasks {
  let release = () => {};
  return {
    show(threadId) {
      release();
      if (threadId === undefined) return;
      const isOver = new Promise<void>((resolve) => {
        release = resolve;
      });
      void locks.request(lockName(threadId), { mode: "shared" }, () => isOver);
    },
    async isShown(threadId) {
      const { held = [] } = await locks.query();
      return held.some(({ name }) => name === lockName(threadId));
    },
  };
}

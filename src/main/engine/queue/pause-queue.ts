import type { LiveThread } from "../live-thread.ts";

/** What waits is not sent by itself after a run that was stopped or failed, until the person goes on with it. */
export function pauseQueue(thread: LiveThread): void {
  const { queue = [], queuePaused } = thread.state;
  if (queue.length > 0 && !queuePaused) thread.change({ queuePaused: true });
}

import type { LiveThread } from "../live-thread.ts";

/** After a stopped or failed run, queued messages are not sent until the person resumes the queue. */
export function pauseQueue(thread: LiveThread): void {
  const { queue = [], queuePaused } = thread.state;
  if (queue.length > 0 && !queuePaused) thread.change({ queuePaused: true });
}

import type { QueuedMessage } from "../../../shared/threads/queue.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { announceFailure } from "../runs/fail-run.ts";
import { sendQueuedMessage } from "./send-queued-message.ts";

const drainAfterMs = 60;

/**
 * Sends the next queued message, if it may be sent automatically. It stays in the queue until it is in the
 * thread.
 */
export function drainQueue(context: EngineContext, thread: LiveThread): void {
  if (!findNext(thread)) return;
  setTimeout(async () => {
    // Meanwhile the person may have sent something, or changed the queue.
    const next = findNext(thread);
    if (!next || context.threads.find(thread.id) !== thread) return;
    try {
      await sendQueuedMessage(context, thread, next, "send");
    } catch {
      // The thread shows the reason already.
      announceFailure(context, thread);
    }
  }, drainAfterMs);
}

function findNext(thread: LiveThread): QueuedMessage | undefined {
  const { run, state } = thread;
  const next = state.queue?.[0];
  if (run || !next || state.queuePaused || state.budgetHit) return undefined;
  thread.isQueueHeld = next.isBeingEdited === true;
  return thread.isQueueHeld ? undefined : next;
}

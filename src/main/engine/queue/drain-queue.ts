import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { recordFailure } from "../runs/fail-run.ts";
import { sendQueuedMessage } from "./send-queued-message.ts";

const drainAfterMs = 60;

/**
 * Sends the next queued message, if it may be sent automatically. It stays in the queue until it is in the
 * thread.
 */
export function drainQueue(context: EngineContext, thread: LiveThread): void {
  if (!isReady(thread)) return;
  setTimeout(async () => {
    const next = thread.state.queue?.[0];
    // Meanwhile the person may have sent something, or changed the queue.
    if (!next || !isReady(thread) || context.threads.find(thread.id) !== thread) return;
    try {
      await sendQueuedMessage(context, thread, next, "send");
    } catch (error) {
      recordFailure(context, thread, error);
    }
  }, drainAfterMs);
}

function isReady({ run, state }: LiveThread): boolean {
  return !run && (state.queue ?? []).length > 0 && !state.queuePaused && !state.budgetHit;
}

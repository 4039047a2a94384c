import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { recordFailure } from "../runs/fail-run.ts";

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
      await context.send({ ...next, threadId: thread.id, delivery: "send" }, { queueId: next.id });
    } catch (error) {
      announceReturnedMessage(thread, error);
      recordFailure(context, thread, error);
    }
  }, drainAfterMs);
}

export function announceReturnedMessage(thread: LiveThread, error: unknown): void {
  const reason = errorMessage(error);
  thread.addNotice(translate("core.fixes.queueReturned", { reason }), "warn");
}

function isReady({ run, state }: LiveThread): boolean {
  return !run && (state.queue ?? []).length > 0 && !state.queuePaused && !state.budgetHit;
}

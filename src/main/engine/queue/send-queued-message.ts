import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { QueuedMessage } from "../../../shared/threads/queue.ts";
import type { Delivery } from "../../../shared/threads/requests.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/**
 * Sends a message that stays in the queue until the thread has it. While it is being sent, a second call does
 * nothing: the person may have clicked twice, or just as the message's turn came.
 */
export async function sendQueuedMessage(
  context: EngineContext,
  thread: LiveThread,
  message: QueuedMessage,
  delivery: Delivery,
): Promise<void> {
  const { id } = message;
  if (thread.leavingQueue.has(id)) return;
  thread.leavingQueue.add(id);
  try {
    await context.send({ ...message, threadId: thread.id, delivery }, { queueId: id });
  } catch (error) {
    const reason = errorMessage(error);
    thread.addNotice(translate("core.fixes.queueReturned", { reason }), "warn");
    throw error;
  } finally {
    thread.leavingQueue.delete(id);
  }
}

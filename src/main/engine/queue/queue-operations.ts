/*
 * Carries out what the person does to a thread's queue. Each operation loads the thread, works out
 * a new queue from the current one and stores it with a single change to the thread's state. Plain
 * edits then wake a queue that was waiting on a message being edited, resuming drains it, and
 * sending now skips the wait for the message's turn.
 */
import type { QueuedMessage } from "../../../shared/threads/queue.ts";
import type { ThreadChoices } from "../../../shared/threads/requests.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { drainQueue } from "./drain-queue.ts";
import {
  choose,
  editQueuedMessage,
  findQueuedMessage,
  insertQueuedMessage,
  moveQueuedEntry,
  withChangedMessage,
  withChoices,
  withoutMessage,
} from "./queued-messages.ts";
import { sendQueuedMessage } from "./send-queued-message.ts";

type Queue = readonly QueuedMessage[];

/** The person's operations on a thread's queue. */
export function queueOperations(context: EngineContext) {
  const load = (threadId: string): Promise<LiveThread> =>
    context.threads.load(threadId, context.settings.prefs().mode);

  // The edit runs before anything is stored, so one that throws, for an unknown id or an empty
  // text, leaves the queue as it was.
  async function change(threadId: string, edit: (queue: Queue) => Queue): Promise<void> {
    const thread = await load(threadId);
    thread.change({ queue: edit(thread.state.queue ?? []) });
    // The flag is set when the first message's turn came while it was being edited. This edit may
    // have ended that, or put another message first, so the queue gets another try. If the first
    // message is still being edited, draining does nothing.
    if (thread.isQueueHeld) drainQueue(context, thread);
  }

  return {
    updateQueuedMessage: (threadId: string, queueId: string, prompt: string) =>
      change(threadId, (queue) => editQueuedMessage(queue, queueId, prompt)),

    /** Holds a message back while the person edits it. `updateQueuedMessage` ends that too. */
    holdQueuedMessage: (threadId: string, queueId: string, isBeingEdited: boolean) =>
      change(threadId, (queue) => withChangedMessage(queue, queueId, { isBeingEdited })),

    // An offset too large stops at the end: in a queue of three, moving the first by 5 gives place
    // 2, the last.
    moveQueuedMessage: (threadId: string, queueId: string, offset: number) =>
      change(threadId, (queue) => moveQueuedEntry(queue, queueId, offset)),

    // Unlike the operations above, this accepts an id that is no longer queued and leaves the
    // messages as they are.
    removeQueuedMessage: (threadId: string, queueId: string) =>
      change(threadId, (queue) => withoutMessage(queue, queueId)),

    // Returns the removed messages, in the form that `restoreQueue` takes. The pause is lifted
    // too, or it would hold back messages queued later.
    async clearQueue(threadId: string): Promise<Queue> {
      const thread = await load(threadId);
      const { queue = [] } = thread.state;
      thread.change({ queue: [], queuePaused: false });
      return queue;
    },

    async restoreQueue(threadId: string, entries: Queue, index: number, isPaused: boolean): Promise<void> {
      const thread = await load(threadId);
      // Counting up from the index keeps the entries in order: x and y restored at 1 into a, b
      // give a, x, y, b.
      const insert = (queue: Queue, entry: QueuedMessage, offset: number) =>
        insertQueuedMessage(queue, entry, index + offset);
      // A pause is only ever added here: with `isPaused` false, the thread keeps the state it has.
      thread.change({
        queue: entries.reduce(insert, thread.state.queue ?? []),
        ...(isPaused && { queuePaused: true }),
      });
    },

    async resumeQueue(threadId: string, choices: ThreadChoices = {}): Promise<void> {
      const thread = await load(threadId);
      const { queue = [] } = thread.state;
      // If the limit that ended the last run still holds, the message comes back with the reason.
      thread.change({ queue: withChoices(queue, choices), queuePaused: false, budgetHit: false });
      // Must follow the change, because a paused queue or a budget that was hit makes draining
      // return at once.
      drainQueue(context, thread);
    },

    async sendQueuedMessageNow(
      threadId: string,
      queueId: string,
      choices: ThreadChoices = {},
    ): Promise<void> {
      const thread = await load(threadId);
      const { queue = [] } = thread.state;
      const message = choose(findQueuedMessage(queue, queueId), choices);
      // Stored before sending, so that the message keeps the new choices if it fails to send and
      // stays queued.
      thread.change({ queue: withChangedMessage(queue, queueId, message) });
      // A pause doesn't matter here, as only automatic sending looks at it. A failure reaches the
      // caller after the thread has been given a notice.
      await sendQueuedMessage(context, thread, message, thread.run ? "steer" : "send");
    },
  };
}

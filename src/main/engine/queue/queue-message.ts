import { randomUUID } from "node:crypto";
import type { SendMessageRequest } from "../../../shared/threads/requests.ts";
import type { LiveThread } from "../live-thread.ts";
import { enqueueMessage, withoutMessage } from "./queued-messages.ts";

/** Appends a message to the queue. One that is already queued moves to the end. */
export function queueMessage(thread: LiveThread, request: SendMessageRequest, queueId?: string): void {
  const { threadId: _, delivery: _delivery, ...message } = request;
  const { queue = [] } = thread.state;
  // It may have been edited since it was to be sent.
  const queued = queue.find(({ id }) => id === queueId);
  const entry = queued ?? { ...message, id: randomUUID(), createdAt: Date.now() };
  thread.change({ queue: enqueueMessage(withoutMessage(queue, queueId), entry) });
}

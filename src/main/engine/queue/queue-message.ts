import { randomUUID } from "node:crypto";
import type { SendMessageRequest } from "../../../shared/threads/requests.ts";
import type { LiveThread } from "../live-thread.ts";
import { enqueueMessage, withoutMessage } from "./queued-messages.ts";

/** Puts a message at the end of the queue. One that comes from there already changes its place. */
export function queueMessage(thread: LiveThread, request: SendMessageRequest, queueId?: string): void {
  const { threadId: _, delivery: _delivery, ...message } = request;
  const queue = withoutMessage(thread.state.queue ?? [], queueId);
  thread.change({
    queue: enqueueMessage(queue, { ...message, id: randomUUID(), createdAt: Date.now() }),
  });
}

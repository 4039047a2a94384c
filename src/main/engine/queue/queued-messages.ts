import { translate } from "../../../shared/texts/translate.ts";
import type { QueuedMessage } from "../../../shared/threads/queue.ts";
import type { SendMessageRequest, ThreadChoices } from "../../../shared/threads/requests.ts";

const queueLimit = 25;

type Queue = readonly QueuedMessage[];

export function enqueueMessage(queue: Queue, message: QueuedMessage): Queue {
  const prompt = message.prompt.trim();
  if (!prompt) throw new Error(translate("core.chatQueue.emptyQueueMessage"));
  if (queue.length >= queueLimit) {
    throw new Error(translate("core.chatQueue.maxQueuedReached", { max: queueLimit }));
  }
  return [...queue, { ...message, prompt }];
}

/** For a message that was in the queue before: one that is there already stays where it is. */
export function insertQueuedMessage(queue: Queue, message: QueuedMessage, index: number): Queue {
  if (queue.some(({ id }) => id === message.id)) return queue;
  return queue.toSpliced(Math.max(index, 0), 0, message);
}

export function editQueuedMessage(queue: Queue, id: string, text: string): Queue {
  const prompt = text.trim();
  if (!prompt) throw new Error(translate("core.chatQueue.emptyMessageText"));
  return withChangedMessage(queue, id, { prompt, isBeingEdited: false });
}

export function withChangedMessage(queue: Queue, id: string, fields: Partial<QueuedMessage>): Queue {
  const index = indexOf(queue, id);
  return queue.map((message, place) => (place === index ? { ...message, ...fields } : message));
}

/** What the person chooses as they send a queued message counts more than what they chose when they queued it. */
export const choose = (message: QueuedMessage, choices: ThreadChoices): QueuedMessage => ({
  ...message,
  mode: choices.mode ?? message.mode,
  modelId: choices.modelId ?? message.modelId,
  effort: choices.effort ?? message.effort,
  budgetUsd: choices.budgetUsd === undefined ? message.budgetUsd : choices.budgetUsd,
});

/** For the next message. A mode that it can't have any more is also replaced in those behind it. */
export function withChoices(queue: Queue, choices: ThreadChoices): Queue {
  const [next] = queue;
  return queue.map((message) => {
    if (message === next) return choose(message, choices);
    return message.mode === next?.mode ? choose(message, { mode: choices.mode }) : message;
  });
}

/** An offset beyond the ends moves to the end. */
export function moveQueuedEntry(queue: Queue, id: string, offset: number): Queue {
  const from = indexOf(queue, id);
  const to = Math.min(Math.max(from + Math.trunc(offset), 0), queue.length - 1);
  const moved = queue.slice(from, from + 1);
  return queue.toSpliced(from, 1).toSpliced(to, 0, ...moved);
}

export const withoutMessage = (queue: Queue, id: string | undefined): Queue =>
  queue.filter((message) => message.id !== id);

export function findQueuedMessage(queue: Queue, id: string): QueuedMessage {
  const message = queue.find((candidate) => candidate.id === id);
  if (!message) throw new Error(translate("core.chatQueue.notFound"));
  return message;
}

/**
 * A message that is being sent, with its latest text if it comes from the queue. Returns undefined if the
 * person has removed it from there meanwhile, or has begun to edit it.
 */
export function latestVersion(
  queue: Queue,
  request: SendMessageRequest,
  queueId: string | undefined,
): SendMessageRequest | undefined {
  if (queueId === undefined) return request;
  const queued = queue.find(({ id }) => id === queueId);
  return queued && !queued.isBeingEdited ? { ...request, prompt: queued.prompt } : undefined;
}

const indexOf = (queue: Queue, id: string) => queue.indexOf(findQueuedMessage(queue, id));

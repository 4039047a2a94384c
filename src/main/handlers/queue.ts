import type { Handlers } from "../../bridge/operations.ts";
import type { Engine } from "../engine/engine.ts";

export const queueHandlers = (engine: Engine): Handlers<"queue"> => ({
  async queueUpdate({ threadId, queueId, prompt }) {
    await engine.updateQueuedMessage(threadId, queueId, prompt);
    return {};
  },
  async queueHold({ threadId, queueId, isBeingEdited }) {
    await engine.holdQueuedMessage(threadId, queueId, isBeingEdited);
    return {};
  },
  async queueRemove({ threadId, queueId }) {
    await engine.removeQueuedMessage(threadId, queueId);
    return {};
  },
  async queueSendNow({ threadId, queueId, ...choices }) {
    await engine.sendQueuedMessageNow(threadId, queueId, choices);
    return {};
  },
  async queueMove({ threadId, queueId, delta }) {
    await engine.moveQueuedMessage(threadId, queueId, delta);
    return {};
  },
  queueClear: async ({ threadId }) => ({ removed: await engine.clearQueue(threadId) }),
  async queueRestore({ threadId, messages, index, paused }) {
    await engine.restoreQueue(threadId, messages, index, paused === true);
    return {};
  },
  async queueResume({ threadId, ...choices }) {
    await engine.resumeQueue(threadId, choices);
    return {};
  },
});

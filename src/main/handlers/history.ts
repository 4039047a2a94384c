/*
 * Rewinds, branches, compacts and undoes tasks through the engine. Where a message is taken back
 * or branched from, its attachments are returned too, so that it can be written again.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { Engine } from "../engine/engine.ts";

export const historyHandlers = (engine: Engine): Handlers<"history"> => ({
  async restoreCheckpoint({ threadId, itemId }) {
    // Asked for before the restore, since the item may no longer be in the task afterwards.
    const attachments = await engine.returnedAttachments(threadId, itemId);
    return { prompt: await engine.restoreCheckpoint(threadId, itemId), attachments };
  },
  async branchThread({ threadId, itemId }) {
    const attachments = await engine.returnedAttachments(threadId, itemId);
    return { ...(await engine.branchThread(threadId, itemId)), attachments };
  },
  async rewindLastMessage({ threadId, itemId, withinMs, force }) {
    const attachments = await engine.returnedAttachments(threadId, itemId);
    const outcome = await engine.rewindLastMessage(threadId, itemId, withinMs, force);
    // With conflicts the outcome is passed on as it is, without attachments.
    return "conflicts" in outcome ? outcome : { ...outcome, attachments };
  },
  compactThread: (threadId) => engine.compactThread(threadId),
  undoRun: (request) => engine.undoRun(request),
});

import type { Handlers } from "../../bridge/operations.ts";
import type { Engine } from "../engine/engine.ts";

export const historyHandlers = (engine: Engine): Handlers<"history"> => ({
  restoreCheckpoint: async ({ threadId, itemId }) => ({
    prompt: await engine.restoreCheckpoint(threadId, itemId),
  }),
  branchThread: ({ threadId, itemId }) => engine.branchThread(threadId, itemId),
  rewindLastMessage: ({ threadId, itemId, withinMs, force }) =>
    engine.rewindLastMessage(threadId, itemId, withinMs, force),
  compactThread: (threadId) => engine.compactThread(threadId),
  undoRun: (request) => engine.undoRun(request),
});

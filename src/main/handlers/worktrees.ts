/*
 * Hands the worktree operations to the engine and wraps its results in the shape that the pages
 * expect; a failure in the engine reaches the page as a rejected call.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { Engine } from "../engine/engine.ts";

export const worktreeHandlers = (engine: Engine): Handlers<"worktrees"> => ({
  applyWorktree: async (threadId) => ({ files: await engine.applyWorktree(threadId) }),
  async removeWorktree(threadId) {
    await engine.removeWorktree(threadId);
    return {};
  },
  worktreePending: async (threadId) => ({ files: await engine.countWorktreeChanges(threadId) }),
  toggleThreadWorktree: (threadId) => engine.toggleThreadWorktree(threadId),
});

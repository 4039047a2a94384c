import type { AgentHooks } from "../../../agent/agent.ts";
import { readTools, searchTools } from "../../../shared/threads/tool-names.ts";
import type { AgentSession } from "../agent-session.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

export function agentHooks(
  { hooks, refusedImages }: EngineContext,
  thread: LiveThread,
  session: AgentSession,
): AgentHooks {
  const ownHooks = hooks.hooksFor(thread, session);
  return {
    ...ownHooks,
    async beforeTool(call) {
      // Before anything changes in the folder, its state has to be kept. That of a new, large one takes a while.
      if (!readTools.has(call.toolName) && !searchTools.has(call.toolName)) await thread.recording;
      await ownHooks.beforeTool?.(call);
    },
    beforeModel({ messages }) {
      const changed = refusedImages.withoutImages(messages);
      return changed && { messages: changed };
    },
  };
}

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
      // The snapshot must be finished before anything changes the folder. For a new, large folder that takes
      // a while.
      if (!readTools.has(call.toolName) && !searchTools.has(call.toolName)) await thread.recording;
      await ownHooks.beforeTool?.(call);
    },
    beforeModel({ messages }) {
      const changed = refusedImages.withoutImages(messages);
      return changed && { messages: changed };
    },
  };
}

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
  /** Of the calls at work, by their ids. */
  const ends = new Map<string, () => void>();
  return {
    ...ownHooks,
    async beforeTool(call) {
      // The snapshot must be finished before anything changes the folder. For a new, large folder that takes
      // a while.
      if (!readTools.has(call.toolName) && !searchTools.has(call.toolName)) await thread.recording;
      await ownHooks.beforeTool?.(call);
      const end = thread.run?.log.begin(call.toolName, call.input);
      if (end) ends.set(call.toolCallId, end);
    },
    async afterTool(call, result) {
      ends.get(call.toolCallId)?.();
      ends.delete(call.toolCallId);
      return ownHooks.afterTool?.(call, result);
    },
    beforeModel({ messages }) {
      const changed = refusedImages.withoutImages(messages);
      return changed && { messages: changed };
    },
  };
}

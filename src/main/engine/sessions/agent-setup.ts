import type { AgentHooks, AgentSetup } from "../../../agent/agent.ts";
import { createBuiltInTools } from "../../../agent/tools/built-in-tools.ts";
import { readTools, searchTools } from "../../../shared/threads/tool-names.ts";
import type { AgentSession } from "../agent-session.ts";
import { compactSession } from "../compaction/compact-session.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/** The agent of a session: what it can do, who watches it, and who shortens its history. */
export async function agentSetup(
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
): Promise<AgentSetup> {
  const { instructions, tools, remote } = context;
  const [skills, ownTools] = await Promise.all([
    instructions?.skillsFor(thread),
    tools?.toolsFor(thread, session),
  ]);
  const { cwd } = thread.summary;
  const executors = remote.executorsFor(thread);
  return {
    connection: session.connection,
    tools: [...createBuiltInTools({ cwd, skills, executors, session }), ...(ownTools ?? [])],
    hooks: agentHooks(context, thread, session),
    compact: (request) => compactSession(context, thread, session, request),
  };
}

export function agentHooks(
  { hooks, refusedImages }: EngineContext,
  thread: LiveThread,
  session: AgentSession,
): AgentHooks {
  const ownHooks = hooks?.hooksFor(thread, session);
  return {
    ...ownHooks,
    async beforeTool(call) {
      // Before anything changes in the folder, its state has to be kept. That of a new, large one takes a while.
      if (!readTools.has(call.toolName) && !searchTools.has(call.toolName)) await thread.recording;
      await ownHooks?.beforeTool?.(call);
    },
    beforeModel({ messages }) {
      const changed = refusedImages.withoutImages(messages);
      return changed && { messages: changed };
    },
  };
}

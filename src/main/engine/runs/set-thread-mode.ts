import type { AgentMode } from "../../../shared/settings/preferences.ts";
import type { EngineContext } from "../engine-context.ts";

/** Returns how many of the thread's pending approvals the new mode settled. */
export async function setThreadMode(
  { approvals, localAgents, threads }: EngineContext,
  threadId: string,
  mode: AgentMode,
): Promise<number> {
  const thread = threads.find(threadId);
  if (!thread) return 0;
  thread.mode = mode;
  thread.change({ summary: { lastMode: mode } });
  void localAgents.applyMode(thread);
  return approvals.recheckThread(thread);
}

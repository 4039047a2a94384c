import type { AgentTool } from "../../../agent/tool.ts";
import type { AgentSession } from "../agent-session.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { spawnAgentTool } from "../subagents/spawn-agent.ts";
import { handOverTool } from "./hand-over-tool.ts";
import { listFolderTool } from "./list-folder.ts";
import { organizeFilesTool } from "./organize-files.ts";
import { proposePlanTool, updatePlanTool } from "./plan-tools.ts";

/**
 * The tools that a thread's agent has besides the project tools, in the order offered. The list is fixed for
 * the session; the guard refuses what a later mode doesn't allow.
 */
export async function toolsFor(
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
): Promise<readonly AgentTool[]> {
  const isHere = thread.summary.remote === undefined;
  const fromSources = await Promise.all(
    context.toolSources.map((source) => source.toolsFor(thread, session)),
  );
  return [
    ...modeTools(context, thread, isHere),
    ...fromSources.flat(),
    ...(isHere && context.settings.prefs().allowSubagents ? [spawnAgentTool(context, thread, session)] : []),
  ];
}

function modeTools(context: EngineContext, thread: LiveThread, isHere: boolean): readonly AgentTool[] {
  if (thread.mode === "question") return [handOverTool];
  if (thread.mode === "plan") return [updatePlanTool(thread), handOverTool];
  return [
    handOverTool,
    proposePlanTool(thread),
    updatePlanTool(thread),
    ...(isHere ? [listFolderTool, organizeFilesTool(context, thread)] : []),
  ];
}

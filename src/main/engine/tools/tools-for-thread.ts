/*
 * Puts together the tools a thread's agent gets on top of the project tools: those for its
 * purpose, then those of the context's sources, then the one for starting subagents. What is
 * offered depends on the given choice and on whether the thread is remote.
 */
import type { AgentTool } from "../../../agent/tool.ts";
import type { AgentSession } from "../agent-session.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { spawnAgentTool } from "../subagents/spawn-agent.ts";
import { handOverTool } from "./hand-over-tool.ts";
import { listFolderTool } from "./list-folder.ts";
import { organizeFilesTool } from "./organize-files.ts";
import { proposePlanTool, updatePlanTool } from "./plan-tools.ts";
import type { ToolChoice } from "./tool-choice.ts";

/** The tools that a thread's agent has besides the project tools, in the order offered. */
export async function toolsFor(
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
  { purpose, allowSubagents }: ToolChoice,
): Promise<readonly AgentTool[]> {
  // A remote thread gets neither the two folder tools nor spawn_agent.
  const isHere = thread.summary.remote === undefined;
  // The results keep the order of the sources, whichever answers first. One that fails makes the
  // whole call fail.
  const fromSources = await Promise.all(
    context.toolSources.map((source) => source.toolsFor(thread, session)),
  );
  return [
    ...modeTools(context, thread, purpose, isHere),
    ...fromSources.flat(),
    ...(isHere && allowSubagents ? [spawnAgentTool(context, thread, session)] : []),
  ];
}

/**
 * Goes by the purpose, not the thread's mode, because chooseTools may have kept a wider one from
 * earlier.
 */
function modeTools(
  context: EngineContext,
  thread: LiveThread,
  purpose: ToolChoice["purpose"],
  isHere: boolean,
): readonly AgentTool[] {
  if (purpose === "question") return [handOverTool];
  if (purpose === "plan") return [updatePlanTool(thread), handOverTool];
  return [
    handOverTool,
    proposePlanTool(thread),
    updatePlanTool(thread),
    ...(isHere ? [listFolderTool, organizeFilesTool(context, thread)] : []),
  ];
}

/*
 * Puts together what the runtime needs to start the agent of a new session. On the way it leaves
 * the tool choice and the built-in tools on the session, where a later turn in the same session
 * finds them: it compares its own choice with the stored one, and adds newly chosen tools to the
 * stored built-in ones.
 */
import type { AgentSetup } from "../../../agent/agent.ts";
import { createBuiltInTools } from "../../../agent/tools/built-in-tools.ts";
import type { AgentSession } from "../agent-session.ts";
import { compactSession } from "../compaction/compact-session.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { chooseTools } from "../tools/tool-choice.ts";
import { toolsFor } from "../tools/tools-for-thread.ts";
import { agentHooks } from "./agent-hooks.ts";

/** Configures a session's agent: its tools, hooks and compaction. */
export async function agentSetup(
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
): Promise<AgentSetup> {
  const { instructions, remote } = context;
  session.toolChoice = chooseTools(context, thread);
  const [skills, ownTools] = await Promise.all([
    instructions.skillsFor(thread),
    toolsFor(context, thread, session, session.toolChoice),
  ]);
  const { cwd } = thread.summary;
  const executors = remote.executorsFor(thread);
  // Needs the skills, so it comes after the wait. The same array goes to the agent below.
  session.projectTools = createBuiltInTools({ cwd, skills, executors, session });
  return {
    connection: session.connection,
    tools: [...session.projectTools, ...ownTools],
    hooks: agentHooks(context, thread, session),
    compact: (request) => compactSession(context, thread, session, request),
  };
}

import { mkdir, writeFile } from "node:fs/promises";
import { delimiter, join } from "node:path";
import { localAgentIds } from "../../src/shared/system/local-agents.ts";

/** Ended by a signal, which makes the application count the agent as unusable. */
const standIn = "#!/bin/sh\nkill -KILL $$\n";

/** The only folder in which a development build with this home folder looks for coding agents. */
export const agentFolderOf = (home: string): string => join(home, "agents");

/**
 * A developer's computer may hold real coding agents that are signed in. Returns the variables with which the
 * application finds none of them: a development build searches only an empty folder, and everything else (a
 * packaged build, a terminal) meets a stand-in before PATH, the usual folders or the login shell lead further.
 */
export async function hideAgents(home: string): Promise<NodeJS.ProcessEnv> {
  const standIns = join(home, "agent-stand-ins");
  await Promise.all([standIns, agentFolderOf(home)].map((folder) => mkdir(folder, { recursive: true })));
  await Promise.all(localAgentIds.map((name) => writeFile(join(standIns, name), standIn, { mode: 0o755 })));
  return {
    HOME: home,
    PATH: `${standIns}${delimiter}${process.env.PATH}`,
    TAVRINO_TEST_AGENT_FOLDER: agentFolderOf(home),
  };
}

/*
 * Asks an agent's program for its version and sign-in, and sums up the answers as one status. Each
 * step builds on the record of the step before, so an early return still carries what was learned
 * until then.
 */
import { localAgentCatalog } from "../../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentId, LocalAgentStatus } from "../../../../shared/system/local-agents.ts";
import type { AgentPrograms } from "./agent-programs.ts";
import {
  parseAgentVersion,
  parseClaudeAuthStatus,
  parseCodexLoginStatus,
  unknownSignIn,
} from "./read-status.ts";

/** What the agent's program says by itself, whatever key is stored for it. */
export type ProgramStatus = Omit<LocalAgentStatus, "keySet">;

export async function checkAgent(
  programs: AgentPrograms,
  id: LocalAgentId,
  isFresh: boolean,
): Promise<ProgramStatus> {
  const program = await programs.find(id, isFresh);
  // The order matters: `program` overwrites the null path and may add `bundled`, while a missing
  // program leaves the null in place.
  const known = { id, path: null, ...program, checkedAt: Date.now(), version: null, auth: null };
  if (!program) return { ...known, state: "missing", canInstall: await programs.canInstall(id, isFresh) };

  const about = await programs.search.run(program.path, ["--version"]);
  // The program was found but gave no result, so its path stays in the status beside the error.
  if (!about) return { ...known, state: "error" };
  const installed = { ...known, version: parseAgentVersion(`${about.stdout}\n${about.stderr}`) };
  const { authArgs } = localAgentCatalog[id];
  // Without a command that reports the sign-in, the state is left as unknown rather than guessed.
  if (!authArgs) return { ...installed, ...unknownSignIn };

  const output = await programs.search.run(program.path, authArgs);
  if (!output) return { ...installed, state: "error" };
  const { stdout, stderr, code } = output;
  // Claude's answer is read from standard output alone; otherwise both streams and the exit code
  // count.
  const signIn =
    id === "claude" ? parseClaudeAuthStatus(stdout) : parseCodexLoginStatus(`${stdout}\n${stderr}`, code);
  return { ...installed, ...signIn };
}

import { createYielder } from "../../../shared/node/pause.ts";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { commands } from "./checks/check-commands.ts";
import { computer, openOnComputer, stepsOfAllowedCalls } from "./checks/check-computer.ts";
import { edits } from "./checks/check-edits.ts";
import {
  browserActionsAndFetches,
  everythingElse,
  fileMoves,
  freeToolsRun,
  fullAccess,
  mcpTools,
  pageScripts,
  planMode,
  plans,
  questionMode,
  reads,
  scripts,
} from "./checks/checks-by-mode.ts";
import {
  blockedCommands,
  criticalDeletes,
  fetchLimits,
  handOver,
  listsOfPrivateFiles,
  personOnlyApps,
  personsRules,
  privateFiles,
  protectedData,
} from "./checks/checks-for-every-mode.ts";
import type { Disk } from "./paths/disk.ts";
import { ask, type PermissionDecision, type PermissionOptions } from "./permission.ts";
import { placeOf } from "./place.ts";
import { type Check, toolCall } from "./tool-call.ts";

/**
 * The first check that returns a decision wins, so the order defines each mode. Only a refusal also wins over an
 * earlier question: approving a deletion must not let the same command read a private file.
 */
const checksForEveryMode: readonly Check[] = [
  handOver,
  personsRules,
  blockedCommands,
  protectedData,
  criticalDeletes,
  listsOfPrivateFiles,
  privateFiles,
  fetchLimits,
  personOnlyApps,
];
const checksByMode: readonly Check[] = [
  // In full access, a call that passed the checks above has been allowed by now.
  stepsOfAllowedCalls,
  pageScripts,
  plans,
  fileMoves,
  questionMode,
  mcpTools,
  freeToolsRun,
  reads,
  openOnComputer,
  fullAccess,
  planMode,
  scripts,
  browserActionsAndFetches,
  computer,
  commands,
  edits,
  everythingElse,
];

/** Judges a call by its text, the options, and what `disk` knows. */
export async function judgeCall(
  mode: AgentMode,
  tool: string,
  input: unknown,
  options: PermissionOptions,
  disk: Disk,
): Promise<PermissionDecision> {
  // Each check reads the whole call, which may name thousands of paths.
  const pause = createYielder();
  const call = await toolCall(mode, tool, input, options, placeOf(options.cwd, disk, options), pause);
  let first: PermissionDecision | undefined;
  for (const check of checksForEveryMode) {
    await pause();
    const decision = check(call);
    if (decision?.action === "deny") return decision;
    first ??= decision;
  }
  if (first) return first;
  for (const check of checksByMode) {
    await pause();
    const decision = check(call);
    if (decision) return decision;
  }
  return ask;
}

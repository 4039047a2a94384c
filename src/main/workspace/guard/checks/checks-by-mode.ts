/** The checks that differ between modes. */
import { isInside } from "../../../../shared/node/paths.ts";
import {
  isMcpAlwaysAllowed,
  isMcpToolName,
  parseMcpToolName,
} from "../../../../shared/settings/mcp-names.ts";
import {
  browserActionTools,
  commandTools,
  fetchTools,
  freeTools,
  readTools,
  scriptTools,
  searchTools,
  toolNames,
} from "../../../../shared/threads/tool-names.ts";
import { isReadOnlyCommand } from "../commands/read-only.ts";
import { sensitivePaths } from "../paths/guarded-paths.ts";
import { allow, allowFor, ask, askFor, denyFor } from "../permission.ts";
import { isReallyInside } from "../place.ts";
import type { Check, GuardedCall } from "../tool-call.ts";

/**
 * An undefined `read` counts as empty here, so callers must deal with unrecognized targets
 * themselves before they rely on a false result.
 */
const readsSensitive = ({ read = [], place }: GuardedCall): boolean =>
  read.map((path) => ({ path, isPattern: false })).some(sensitivePaths(place));

/** Whether all that is read lies in the working folder, in instructions to the agent, or in the other folders. */
function readsInside({ read = [], place, options }: GuardedCall, others: readonly string[] = []): boolean {
  // An empty list counts as inside. For each path it is enough that one folder or one instruction
  // path contains it, so a call may mix files from several of them.
  const { cwd, disk } = place;
  const folders = [cwd, ...others];
  // Installers link skills, so an agent may name their files by either path.
  const instructions = options.instructionPaths?.map(disk.realPath) ?? [];
  return read.every(
    (path) =>
      folders.some((folder) => isReallyInside(folder, path, disk)) ||
      instructions.some((folder) => isInside(folder, disk.realPath(path))),
  );
}

/**
 * Also called by other checks, which use its undefined outside full access to fall through to
 * their own question.
 */
export const fullAccess: Check = ({ mode }) =>
  mode === "full" ? allowFor("core.permissions.allow.fullAccess") : undefined;

export const pageScripts: Check = (call) => {
  if (call.tool !== toolNames.browserEvaluate) return undefined;
  // This stands before `fullAccess`, so a call that may change nothing is refused and never put to
  // the person.
  if (call.changesNothing) return denyFor("core.permissions.deny.scriptDisabledInMode");
  return fullAccess(call) ?? askFor("core.permissions.ask.runScript");
};

export const plans: Check = (call) => {
  if (call.tool !== toolNames.proposePlan) return undefined;
  // Where nothing may be changed, showing a plan is the expected step and needs no question.
  return fullAccess(call) ?? (call.changesNothing ? allow : askFor("core.permissions.ask.plan"));
};

export const fileMoves: Check = (call) => {
  if (call.tool !== toolNames.organizeFiles) return undefined;
  // Refused before full access is considered, as moving files is a change in itself.
  if (call.changesNothing) return denyFor("core.permissions.deny.planNoMutations");
  return fullAccess(call) ?? askFor("core.permissions.ask.organizeFiles");
};

/**
 * Question mode is settled here completely: once the mode matches, each path ends in allow or deny
 * and never in a question. A tool that isn't recognised as free, reading, searching or a command
 * is refused at the end.
 */
export const questionMode: Check = (call) => {
  const { mode, tool, read, commands, place } = call;
  if (mode !== "question") return undefined;
  // This and the MCP refusal stand before the free tools, so being in that set can't let such a
  // call through.
  if (tool === toolNames.updatePlan) return denyFor("core.permissions.deny.questionNoPlan");
  if (isMcpToolName(tool)) return denyFor("core.permissions.deny.questionNoMcp");
  if (freeTools.has(tool)) return allow;
  if (readTools.has(tool) || searchTools.has(tool)) {
    if (!read) return denyFor("core.permissions.deny.unrecognizedReadTarget");
    // A sensitive file inside the working folder is refused too, because this test comes before
    // the one for the location.
    if (readsSensitive(call)) return denyFor("core.permissions.deny.sensitiveFolders");
    return readsInside(call) ? allow : denyFor("core.permissions.deny.questionOutsideProject");
  }
  if (commandTools.has(tool)) {
    // One command that does more than read refuses the whole call, and so does an empty list, for
    // which `every` alone would be true.
    const isReadOnly = commands.length > 0 && commands.every(({ text }) => isReadOnlyCommand(text, place));
    return isReadOnly
      ? allowFor("core.permissions.allow.readOnlyCommand")
      : denyFor("core.permissions.deny.questionReadOnlyCommandsOnly");
  }
  return denyFor("core.permissions.deny.questionNoSideEffects");
};

/**
 * Plan mode refuses and full access allows before the list of permitted tools is looked at, so
 * that list matters only in the remaining modes.
 */
export const mcpTools: Check = (call) => {
  const { mode, tool, options } = call;
  if (!isMcpToolName(tool)) return undefined;
  if (mode === "plan") return denyFor("core.permissions.deny.planNoMcp");
  if (mode === "full") return fullAccess(call);
  const name = parseMcpToolName(tool);
  // Without a lookup function the server and tool are read from the name, with "global" as the
  // scope. If the function exists but finds no origin, there is no fallback, and the person is
  // asked.
  const origin = options.mcpOriginOf
    ? options.mcpOriginOf(tool)
    : name && { serverName: name.serverName, rawToolName: name.toolName, scopeKey: "global" };
  const isAlwaysAllowed =
    origin &&
    isMcpAlwaysAllowed(origin.serverName, origin.rawToolName, options.mcpAlwaysAllow, origin.scopeKey);
  if (isAlwaysAllowed) return allowFor("core.permissions.allow.alwaysAllowedMcp");
  return name
    ? askFor("core.permissions.ask.mcpToolServer", { server: name.serverName })
    : askFor("core.permissions.ask.mcpTool");
};

export const freeToolsRun: Check = ({ tool }) => (freeTools.has(tool) ? allow : undefined);

/**
 * Plan mode answers with a denial wherever the other modes would ask, so a read never interrupts
 * planning with a question.
 */
export const reads: Check = (call) => {
  const { mode, tool, read, options } = call;
  if (!readTools.has(tool) && !searchTools.has(tool)) return undefined;
  const isPlan = mode === "plan";
  if (!read) {
    if (isPlan) return denyFor("core.permissions.deny.unrecognizedReadTarget");
    return fullAccess(call) ?? askFor("core.permissions.ask.unrecognizedReadTarget");
  }
  // Unlike the branches around it, this one doesn't consult `fullAccess`, so it asks in full mode
  // as well.
  if (readsSensitive(call)) {
    return isPlan
      ? denyFor("core.permissions.deny.sensitiveFolders")
      : askFor("core.permissions.ask.sensitiveFileRead");
  }
  if (readsInside(call)) return allow;
  const { namedPaths = [] } = options;
  // The folders in `namedPaths` widen the allowed area only in auto mode; elsewhere a read there
  // is treated as outside.
  if (mode === "auto" && readsInside(call, namedPaths)) return allow;
  if (isPlan) return denyFor("core.permissions.deny.planOutsideProject");
  return fullAccess(call) ?? askFor("core.permissions.ask.readOutsideProject");
};

/**
 * Refuses everything but starting a sub-agent, so whatever plan mode permits has to be allowed by
 * a check that runs earlier.
 */
export const planMode: Check = ({ mode, tool }) => {
  if (mode !== "plan") return undefined;
  // Whatever a sub-agent wants to do is judged, too.
  return tool === toolNames.spawnAgent ? allow : denyFor("core.permissions.deny.planNoMutations");
};

/**
 * The person is asked in each mode that gets this far; auto mode only adds the reason.
 */
export const scripts: Check = ({ mode, tool }) => {
  if (!scriptTools.has(tool)) return undefined;
  return mode === "auto" ? askFor("core.permissions.ask.runScript") : ask;
};

export const browserActionsAndFetches: Check = ({ mode, tool }) => {
  if (!browserActionTools.has(tool) && !fetchTools.has(tool)) return undefined;
  return mode === "auto" ? allow : ask;
};

/**
 * Has an answer for every call and never gives undefined, so any check placed after it would not
 * be reached. A mode that isn't listed gets a question.
 */
export const everythingElse: Check = ({ mode }) =>
  mode === "auto" || mode === "edits" || mode === "debug" ? allow : ask;

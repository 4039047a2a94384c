/*
 * Turns what a local agent wants to do into allow, ask or deny. A block-listed command or a guard
 * of level "deny" on one of the call's intents ends it at once. Then the workspace guard decides
 * if a built-in tool matches the call; otherwise the mode and the kind do, unless a fetch or
 * search is refused first.
 */
import type { ToolKind } from "@agentclientprotocol/sdk";
import { isRecord } from "../../../../shared/is-record.ts";
import type { AgentMode } from "../../../../shared/settings/preferences.ts";
import { translate } from "../../../../shared/texts/translate.ts";
import { commandsOfInput } from "../../../../shared/threads/command-lines.ts";
import { toolNames } from "../../../../shared/threads/tool-names.ts";
import { type Intent, toolCallIntents } from "../../../workspace/guard/checks/intents.ts";
import { firstListedCommand } from "../../../workspace/guard/commands/command-lists.ts";
import { decidePermission } from "../../../workspace/guard/guard.ts";
import {
  denyFor,
  type PermissionDecision,
  type PermissionOptions,
} from "../../../workspace/guard/permission.ts";
import { type AgentCall, kindOf, pathsOf, permissionCheckCall } from "./agent-call.ts";

const readingKinds: readonly (ToolKind | undefined)[] = ["read", "search", "think", "fetch"];

/** The guard's verdict on a local agent's request. A deletion always needs the person's yes. */
export async function judgeAgentCall(
  mode: AgentMode,
  call: AgentCall,
  options: PermissionOptions,
): Promise<PermissionDecision> {
  const checked = permissionCheckCall(call, options.cwd);
  // A call of another kind can carry a command in its raw input too, so that is searched as well
  // and still meets the block list.
  const commands = commandsOfInput(
    checked?.toolName === toolNames.executeCommand ? checked.input : call.rawInput,
  );
  const command = firstListedCommand(commands, options.blockList ?? []);
  if (command !== undefined) return denyFor("core.permissions.deny.blockedCommand", { command });

  const intents: Intent[] = [...toolCallIntents(toolNames.executeCommand, { commands })];
  if (kindOf(call) === "delete") intents.push("delete");
  const guards = intents.flatMap((intent) => options.guards?.[intent] ?? []);
  if (guards.some(({ level }) => level === "deny")) return denyFor("core.localAgents.deniedByRule");

  const decision = checked
    ? await decidePermission(mode, checked.toolName, checked.input, options)
    : ((await findReadingRefusal(call, options)) ?? { action: localAgentDecision(mode, kindOf(call)) });
  // The decision is spread last, so a reason of its own replaces the general one.
  if (decision.action === "deny") return { reason: translate("core.localAgents.deniedByMode"), ...decision };
  const deletes = intents.includes("delete");
  if (decision.action === "allow" && !deletes && guards.length === 0) {
    return { action: "allow", reason: translate("core.localAgents.allowedByMode") };
  }
  // Only an ask keeps its details here; an allow that was lowered loses its reason. For example, a
  // "delete" call without any path is allowed by mode "full" above, but leaves as an ask with
  // critical set.
  return { ...(decision.action === "ask" && decision), action: "ask", ...(deletes && { critical: true }) };
}

/** For a call that the guard has no tool for. */
function localAgentDecision(mode: AgentMode, kind: ToolKind | undefined): PermissionDecision["action"] {
  // The order matters: a search passes even in "plan", whereas a call of unknown kind goes on to
  // the next line and is denied there.
  if (mode === "full" || readingKinds.includes(kind)) return "allow";
  if (mode === "plan" || mode === "question") return "deny";
  return kind === "edit" && (mode === "edits" || mode === "auto") ? "allow" : "ask";
}

/** Searches and fetches need no approval, but blocked sites and private files are refused even in full access. */
async function findReadingRefusal(call: AgentCall, options: PermissionOptions) {
  const url = call.kind === "fetch" && isRecord(call.rawInput) ? call.rawInput.url : undefined;
  const paths = call.kind === "search" ? pathsOf(call) : [];
  const decisions = await Promise.all([
    ...(typeof url === "string"
      ? [decidePermission("full", toolNames.fetchWebContent, { url }, options)]
      : []),
    ...paths.map((path) => decidePermission("full", toolNames.searchCodebase, { path }, options)),
  ]);
  // Only a denial counts. Any other outcome gives undefined, and the caller falls back to the mode
  // and the kind.
  return decisions.find(({ action }) => action === "deny");
}

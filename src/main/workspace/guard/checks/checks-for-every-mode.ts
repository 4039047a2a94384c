/** The checks that apply in every mode, full access included. */
import { isRecord } from "../../../../shared/is-record.ts";
import { isInside } from "../../../../shared/node/paths.ts";
import { isMcpToolName } from "../../../../shared/settings/mcp-names.ts";
import { matchBlockedSite } from "../../../../shared/system/blocked-sites.ts";
import { translate } from "../../../../shared/texts/translate.ts";
import { patchText } from "../../../../shared/threads/patch-text.ts";
import { addressesToFetch } from "../../../../shared/threads/tool-input.ts";
import {
  editTools,
  fetchTools,
  readTools,
  searchTools,
  toolNames,
} from "../../../../shared/threads/tool-names.ts";
import { firstListedCommand } from "../commands/command-lists.ts";
import { type CriticalOperation, criticalDelete, maxDeletedFiles } from "../commands/critical-operations.ts";
import { isReadOnlyCommand } from "../commands/read-only.ts";
import { isProtected, mentionsProtected } from "../paths/guarded-paths.ts";
import { pathsNamedThere } from "../paths/paths-in-command.ts";
import { isPrivate, pathsInArguments, privateFilesOf } from "../paths/private-files.ts";
import { checkPrivateFiles } from "../paths/private-files-in-commands.ts";
import { isIgnoreFile } from "../paths/special-files.ts";
import { renamesFolders, wholeFolders } from "../paths/whole-folders.ts";
import { allowFor, askFor, denyFor, type PermissionDecision } from "../permission.ts";
import type { Check, GuardedCall } from "../tool-call.ts";
import {
  criticalComputerStep,
  isControlledTerminal,
  isPasswordManager,
  stepsOf,
  textOf,
} from "./computer-steps.ts";
import { couldChangeIgnoreFile } from "./ignore-file-changes.ts";
import { toolCallIntents } from "./intents.ts";
import type { PermissionGuard } from "./rule-guards.ts";

/** The person takes over the browser or the computer. */
export const handOver: Check = ({ tool }) =>
  tool === toolNames.requestUserTakeover ? askFor("core.permissions.ask.userTakeover") : undefined;

/** Applies the restrictions that the person wrote into rules and instructions. */
export const personsRules: Check = (call) => {
  // With no rules at all the search for intents is skipped.
  const { guards = {} } = call.options;
  if (Object.keys(guards).length === 0) return undefined;
  // The first intent with a rule that applies decides, in the order in which `toolCallIntents`
  // lists them.
  for (const intent of toolCallIntents(call.tool, call.input)) {
    const guard = guards[intent];
    if (!guard) continue;
    const parameters = ruleParameters(guard);
    if (guard.level === "deny") return denyFor("core.permissions.deny.userRule", parameters);
    // A rule that only wants a question is passed over when the call may change nothing, and the
    // loop goes on to the next intent. A denying rule holds in that case too.
    if (!call.changesNothing) return { ...askFor("core.permissions.ask.userRule", parameters), strict: true };
  }
  return undefined;
};

const ruleParameters = ({ source, text }: PermissionGuard) => ({ source, rule: text });

/**
 * The block list is compared with shell commands and also with text that is typed or run through
 * the computer tools, so a blocked command can't simply be typed into a window.
 */
export const blockedCommands: Check = ({ tool, commands, input, options }) => {
  const texts = [...commands.map((command) => command.text), ...computerTexts(tool, input)];
  const command = firstListedCommand(texts, options.blockList ?? []);
  return command === undefined ? undefined : denyFor("core.permissions.deny.blockedCommand", { command });
};

/** The texts of a call that are typed, run or opened on the computer. */
function computerTexts(tool: string, input: unknown): readonly string[] {
  const fields: Readonly<Record<string, unknown>> = isRecord(input) ? input : {};
  // The keys are tool names, and a tool that isn't listed gives no texts. A new tool that types,
  // runs or opens something needs an entry here, or neither the block list nor the protection of
  // data sees its input.
  const texts: Readonly<Record<string, readonly unknown[]>> = {
    computer_action: [fields.text, fields.keys],
    computer_act: stepsOf(input).flatMap((step) => [step.text, step.value, step.key, step.target, step.url]),
    computer_script: [fields.code],
    computer_apps: [fields.open],
    run_applescript: [fields.script],
    open_on_computer: [fields.target, fields.app],
  };
  // Input comes unchecked from the call, so fields that are missing or aren't text are dropped.
  return (texts[tool] ?? []).filter((text) => typeof text === "string");
}

/** Protects the application's own data. */
export const protectedData: Check = ({ tool, input, commands, edited, read = [], options, place }) => {
  // Looks for the protected folders in several ways, and one match is enough for a denial in every
  // mode: in the raw texts, among the paths that are named, in searched folders and in renamed
  // ones.
  const folders = options.protectedPaths ?? [];
  const texts = [
    ...commands.flatMap((command) => command.forms),
    ...computerTexts(tool, input).flatMap((text) => [text, text.replace(/['"\\]/g, "")]),
  ];
  // When a command may open files from more than one place, its paths are worked out for each
  // place. Otherwise the collected `paths` are enough.
  const named = [
    ...commands.flatMap(({ opening, paths }) =>
      // "cd src && cat ../a" names nothing above the working folder.
      opening.some(({ places }) => places.length > 1) ? opening.flatMap(pathsNamedThere) : paths,
    ),
    ...[...edited, ...read].map((path) => ({ path, isPattern: false })),
  ];
  // This looks in the other direction: whether the protected folder lies within the given path. A
  // search of a parent folder would reach the data without ever naming it.
  const holdsData = (path: string) => folders.some((folder) => isInside(path, place.disk.realPath(folder)));
  const isTouched =
    mentionsProtected(texts, folders, place) ||
    named.some((path) => isProtected(path, folders, place)) ||
    (searchTools.has(tool) && read.some(holdsData)) ||
    // Renaming or linking a parent folder would make the data reachable under another path.
    commands.some(({ parts }) =>
      parts.some(
        (part) =>
          renamesFolders(part) && wholeFolders({ ...part, places: part.programPlaces }).some(holdsData),
      ),
    );
  return isTouched ? denyFor("core.permissions.deny.protectedDataDir") : undefined;
};

/** Deletions that are hard to undo. */
export const criticalDeletes: Check = (call) => {
  const operation = criticalOperationOf(call);
  if (!operation) return undefined;
  // A denying rule comes first, so the person sees their own rule as the reason, then the refusal
  // for calls that may change nothing. Only after both is the strict question asked.
  const rule = call.options.guards?.delete;
  // This looks deeper into a command than the search for intents, which has already applied the rule.
  if (rule?.level === "deny") return denyFor("core.permissions.deny.userRule", ruleParameters(rule));
  if (call.changesNothing) return denyFor("core.permissions.deny.planNoMutations");
  const what = criticalText(operation);
  return { ...askFor("core.permissions.ask.criticalDelete", { what }), strict: true, critical: true };
};

/**
 * Returns the first critical operation among the commands. If there is none, the steps on the
 * computer or the patch are examined.
 */
function criticalOperationOf({ tool, input, commands, place }: GuardedCall): CriticalOperation | undefined {
  for (const command of commands) {
    const operation = criticalDelete(command.forms, command.parts);
    // `grep "git clean" notes.txt` only looks for the words.
    if (operation && !isReadOnlyCommand(command.text, place)) return operation;
  }
  if (tool === toolNames.computerAct) return criticalComputerStep(stepsOf(input));
  // Splitting gives one piece more than there are markers: a patch that deletes three files falls
  // into four pieces, and the count is 3. Exactly `maxDeletedFiles` deletions are not yet
  // critical.
  const count = editTools.has(tool) ? patchText(input).split("*** Delete File:").length - 1 : 0;
  return count > maxDeletedFiles ? { code: "many", count } : undefined;
}

function criticalText(operation: CriticalOperation): string {
  switch (operation.code) {
    case "many":
      return translate("core.permissions.critical.many", { count: operation.count });
    case "personalFolder":
      return translate("core.permissions.critical.personalFolder", { folder: operation.folder });
    case "large":
      return translate("core.permissions.critical.large", { mb: operation.mb });
    default:
      // The remaining codes carry no details, and the code itself is the end of the message key. A
      // new code therefore needs a text under that name.
      return translate(`core.permissions.critical.${operation.code}`);
  }
}

/** An agent that could edit the ignore files could then read the files that they hide. */
export const listsOfPrivateFiles: Check = (call) => {
  const { commands, edited, place } = call;
  const isChanged =
    edited.some((path) => isIgnoreFile(path, place)) ||
    commands.some((command) => couldChangeIgnoreFile(command, place));
  // Calls that may change nothing get no question here and are left to the checks for their mode.
  return isChanged && !call.changesNothing
    ? { ...askFor("core.permissions.ask.autoRunFile"), strict: true }
    : undefined;
};

/** Protects files that the person hides from the agent. */
export const privateFiles: Check = (call) => {
  // Paths are compared first, then the commands are examined part by part. Without any rules the
  // check steps aside at once, so the refusal of unrecognized reads applies only if the person
  // hides something.
  const { mode, tool, input, commands, edited, read, options, place } = call;
  const files = privateFilesOf(options.orvaneIgnorePatterns ?? []);
  if (files.rules.length === 0) return undefined;
  if (readTools.has(tool) && !read) return denyFor("core.permissions.deny.unrecognizedReadTarget");
  // A searched folder is tested twice, as it is written and with a final slash that marks it as a
  // folder.
  const searched = searchTools.has(tool) ? (read ?? []).map((path) => `${path}/`) : [];
  const inArguments = isMcpToolName(tool) ? pathsInArguments(input) : [];
  if (
    [...edited, ...(read ?? []), ...searched, ...inArguments].some((path) => isPrivate(path, files, place))
  ) {
    return denyFor("core.orvaneignore.denyReason");
  }
  const verdicts = commands.map((command) => checkPrivateFiles(command.parts, files, place));
  // All commands are examined before a milder verdict is used, so a denial in the last command
  // outweighs a risk in the first.
  const denied = verdicts.find((verdict) => verdict?.level === "deny");
  if (denied) return denyFor("core.permissions.deny.commandOrvaneIgnored", { path: denied.token });
  const risky = verdicts.find((verdict) => verdict !== undefined);
  if (!risky) return undefined;
  // A mere risk depends on the mode: it is refused where nothing may be changed, allowed with full
  // access, and put to the person otherwise. A definite match was already refused above, whatever
  // the mode.
  if (call.changesNothing) {
    return denyFor("core.permissions.deny.commandOrvaneIgnoredRisk", { command: risky.token });
  }
  return mode === "full"
    ? allowFor("core.permissions.allow.fullAccess")
    : askFor("core.permissions.ask.commandOrvaneIgnoredRisk");
};

export const fetchLimits: Check = ({ tool, input, options }) => {
  // A call may hold several addresses, and the first one that isn't http or https, or that is on a
  // blocked site, refuses all of them.
  const addresses = fetchTools.has(tool) ? (addressesToFetch(input) ?? []) : [];
  for (const address of addresses) {
    if (!/^https?:\/\//i.test(address)) return denyFor("core.permissions.deny.httpOnlyFetch");
    const site = matchBlockedSite(address, options.blockedSites ?? []);
    if (site !== undefined) return denyFor("core.permissions.deny.blockedSite", { site });
  }
  return undefined;
};

export const personOnlyApps: Check = ({ mode, tool, fields }) => {
  if (tool !== toolNames.computerAct && tool !== toolNames.computerState && tool !== toolNames.computerScript)
    return undefined;
  const code = tool === toolNames.computerScript ? fields.code : undefined;
  // A script can control several apps, so each quoted name after `app(` is collected. The three
  // groups stand for the three kinds of quotes and only one is filled per match: `app('Notes')`
  // puts "Notes" in the second. The other tools name their app in a field.
  const apps =
    typeof code === "string"
      ? Array.from(
          code.matchAll(/\bapp\(\s*(?:"([^"]*)"|'([^']*)'|`([^`]*)`)/g),
          (match) => match[1] ?? match[2] ?? match[3] ?? "",
        )
      : [textOf(fields.app)];
  return refusalOfApps(apps, mode);
};

/** Agents never control password managers, and use the command tool in place of terminal apps. */
export function refusalOfApps(
  apps: readonly string[],
  mode: GuardedCall["mode"],
): PermissionDecision | undefined {
  // Password managers are refused in every mode, while terminal apps may be controlled with full
  // access. One refused app in the list is enough to refuse the call.
  if (apps.some(isPasswordManager)) return denyFor("core.permissions.deny.personOnlyApp");
  return mode !== "full" && apps.some(isControlledTerminal)
    ? denyFor("core.permissions.deny.commandApp")
    : undefined;
}

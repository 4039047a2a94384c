/*
 * Saves the commands that a project may run: the checks of its lint loop, and its setup script
 * with its actions. Both savers take the same path. They look up the project, bring the given
 * values into shape, refuse over-long text, pass each command to requireAllowed, and ask through
 * requireYes when a non-empty set differs from the stored one. The write to the settings comes
 * last, so a throw at an earlier step leaves the stored values as they were.
 */
import { isDeepStrictEqual } from "node:util";
import { isRecord } from "../../../shared/is-record.ts";
import { lintLoopLimits, normalizeLintLoop } from "../../../shared/projects/lint-loop.ts";
import type { LintLoopConfig, ProjectActionInput, ProjectEntry } from "../../../shared/projects/project.ts";
import { normalizeAccelerator, pressedKeys } from "../../../shared/settings/accelerators.ts";
import { reservedAccelerators } from "../../../shared/settings/shortcuts.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { type ApprovalServices, requireAllowed, requireYes } from "./approve-command.ts";

export interface CommandServices extends ApprovalServices {
  /**
   * Besides what the approval helpers need, just these three store methods are used, so a caller
   * can pass a smaller object than the whole store.
   */
  readonly settings: ApprovalServices["settings"] &
    Pick<SettingsStore, "getProject" | "setProjectEnvironment" | "setProjectLintLoop">;
}

const mostActions = 20;
const longestCommand = 1_000;
const longestName = 60;

/** The commands that check the agents' work. New ones are kept only when the person has seen and allowed them. */
export async function saveLintLoop(services: CommandServices, path: string, given: unknown): Promise<void> {
  const { settings } = services;
  const project = requireProject(settings, path);
  const { maxRounds, timeoutSec } = lintLoopLimits;
  // Input that can't be normalized becomes a disabled loop without commands. It then passes the
  // checks below without a question and replaces the stored loop.
  const lintLoop: LintLoopConfig = normalizeLintLoop(given) ?? {
    enabled: false,
    commands: [],
    maxRounds: maxRounds.default,
    timeoutSec: timeoutSec.default,
  };
  const { commands } = lintLoop;
  const givenCommands = isRecord(given) && Array.isArray(given.commands) ? given.commands : [];
  // Measures the texts as given, not the normalized ones, so an over-long command is refused even
  // if normalizing would shorten or drop it. Entries that aren't strings count as empty here and
  // pass.
  givenCommands.map(textOf).forEach(requireWhole);
  let isRisky = false;
  for (const command of commands) {
    const blocked = translate("core.main.errors.lintCommandBlocked", { command });
    // A true result doesn't stop the save; it adds the warning to the question below. The commands
    // are checked one after another, and the first throw ends the save before any question about
    // the whole list.
    if (await requireAllowed(services, path, command, blocked)) isRisky = true;
  }
  // The comparison depends on order: swapping two stored commands asks again. Changing just the
  // rounds, the timeout or the enabled flag doesn't, and neither does emptying the list.
  if (commands.length > 0 && !isDeepStrictEqual(commands, project.lintLoop?.commands)) {
    const detail = translate("core.main.dialogs.lintDetail", {
      project: project.name || path,
      maxRounds: String(lintLoop.maxRounds),
      commands: listOf(commands),
    });
    const question = {
      message: translate("core.main.dialogs.lintTitle"),
      detail: isRisky ? `${detail}\n\n${translate("core.main.dialogs.lintRiskyWarning")}` : detail,
      button: translate("core.main.dialogs.lintAllowButton"),
    };
    await requireYes(services, question, translate("core.main.errors.lintNotApproved"));
  }
  await settings.setProjectLintLoop(path, lintLoop);
}

export interface GivenEnvironment {
  readonly path: string;
  readonly setupScript?: string;
  /**
   * Stays unknown because readActions checks its shape, entry by entry.
   */
  readonly actions: unknown;
}

/** What prepares new worktrees, and the commands that the person starts. They, too, are asked about once. */
export async function saveEnvironment(services: CommandServices, given: GivenEnvironment): Promise<void> {
  const { settings } = services;
  const { path } = given;
  const project = requireProject(settings, path);
  // A missing script and one of blanks both become empty text, which clears the stored script.
  const setupScript = given.setupScript?.trim() ?? "";
  requireWhole(setupScript);
  // Trimming doesn't remove NUL characters, so they need a check of their own.
  if (setupScript.includes("\0")) throw new Error(translate("core.main.errors.invalidSetupScript"));
  if (setupScript) {
    await requireAllowed(services, path, setupScript, translate("core.main.errors.setupScriptBlocked"));
  }
  const actions = readActions(given.actions);
  for (const { name, command } of actions) {
    const blocked = translate("core.main.errors.actionCommandBlocked", { name });
    await requireAllowed(services, path, command, blocked);
  }

  // Compares names and commands, not ids or shortcuts. A new shortcut alone is therefore saved
  // without a question, while a renamed action asks again, since its name is part of what the
  // person allowed. Stored actions that are undefined count as an empty list.
  const commandsOf = (list: ProjectEntry["actions"] | readonly ProjectActionInput[] = []) =>
    list.map(({ name, command }) => [name, command]);
  const isNew =
    setupScript !== (project.setupScript ?? "") ||
    !isDeepStrictEqual(commandsOf(actions), commandsOf(project.actions));
  // Clearing both the script and the actions is a change too, but leaves nothing to allow, so it
  // is saved without a question.
  if (isNew && (setupScript || actions.length > 0)) {
    const summary = [
      ...(setupScript ? [`${translate("core.main.dialogs.envSetupScriptLabel")}\n  ${setupScript}`] : []),
      ...(actions.length > 0
        ? [
            `${translate("core.main.dialogs.envActionsLabel")}\n${listOf(
              actions.map(({ name, command }) => `${name}: ${command}`),
            )}`,
          ]
        : []),
    ].join("\n\n");
    const question = {
      message: translate("core.main.dialogs.envTitle"),
      detail: translate("core.main.dialogs.envDetail", { project: project.name || path, summary }),
      button: translate("core.main.dialogs.envAllowButton"),
    };
    await requireYes(services, question, translate("core.main.errors.envNotApproved"));
  }
  await settings.setProjectEnvironment(path, setupScript, actions);
}

function requireProject(settings: CommandServices["settings"], path: string): ProjectEntry {
  const project = settings.getProject(path);
  if (!project) throw new Error(translate("core.main.errors.selectValidProject"));
  return project;
}

const listOf = (lines: readonly string[]) => lines.map((line) => `  • ${line}`).join("\n");

/**
 * Anything but an array gives no actions. The cut to 20 comes before the filter, so entries that
 * aren't records use up places: if 2 of the first 20 are such entries, 18 actions remain, even
 * when more follow. One faulty action throws and rejects the whole list.
 */
function readActions(given: unknown): readonly ProjectActionInput[] {
  const taken = new Set<string | undefined>();
  return (Array.isArray(given) ? given : [])
    .slice(0, mostActions)
    .filter(isRecord)
    .map((action, index) => {
      // A long name is cut to 60 characters, as it is just a label; a long command is refused
      // instead.
      const name = textOf(action.name).slice(0, longestName);
      const command = textOf(action.command);
      requireWhole(command);
      if (!name || !command) throw new Error(translate("core.main.errors.actionNameAndCommandRequired"));
      if (command.includes("\0")) throw new Error(translate("core.main.errors.invalidActionCommand"));
      const shortcut = readShortcut(name, textOf(action.shortcut), taken);
      // A given id is kept. The index in a new id tells apart actions that are read within the
      // same millisecond.
      return {
        id: textOf(action.id) || `${Date.now()}-${index}`,
        name,
        command,
        ...(shortcut && { shortcut }),
      };
    });
}

/** The beginning of a command can do quite another thing than the whole, such as deleting more. */
function requireWhole(command: string): void {
  // Exactly 1,000 characters pass and 1,001 throw.
  if (command.length > longestCommand) throw new Error(translate("core.hooks.errors.invalidCommand"));
}

const textOf = (value: unknown) => (typeof value === "string" ? value.trim() : "");

/**
 * Returns the normalized shortcut, or undefined when none was typed. Clashes are judged by the
 * keys pressed on this platform, not by spelling, so two notations for the same keys count as
 * duplicates. The caller passes one set for the whole list, and keys enter it once every check has
 * passed.
 */
function readShortcut(name: string, typed: string, taken: Set<string | undefined>): string | undefined {
  if (!typed) return undefined;
  const shortcut = normalizeAccelerator(typed);
  if (!shortcut)
    throw new Error(translate("core.main.errors.invalidActionShortcut", { name, shortcut: typed }));
  const keysOf = (accelerator: string) => pressedKeys(accelerator, process.platform);
  const keys = keysOf(shortcut);
  if (reservedAccelerators.some(({ accelerator }) => keysOf(accelerator) === keys)) {
    throw new Error(translate("core.main.errors.reservedActionShortcut", { name }));
  }
  if (taken.has(keys)) throw new Error(translate("core.main.errors.duplicateActionShortcut", { shortcut }));
  taken.add(keys);
  return shortcut;
}

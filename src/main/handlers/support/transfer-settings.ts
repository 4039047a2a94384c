/*
 * Writes the settings to a JSON file and reads such a file back in. An import applies the
 * preferences first, then the projects, then the profiles. It gathers what it left out as it goes,
 * and returns that together with counts of what was taken over. Values from the file are checked
 * for their type before use, since the file can be edited by hand.
 */
import { realpath, writeFile } from "node:fs/promises";
import { isDeepStrictEqual } from "node:util";
import { isRecord } from "../../../shared/is-record.ts";
import { askFolder } from "../../../shared/node/ask-folder.ts";
import { readJson } from "../../../shared/node/read-json.ts";
import { classifyProjectFolder } from "../../../shared/projects/classify-project-folder.ts";
import { importablePrefs, type PreferenceKey, preferenceKeys } from "../../../shared/settings/preferences.ts";
import { effectiveShortcut } from "../../../shared/settings/shortcuts.ts";
import type {
  SettingsExportFile,
  SettingsImportResult,
  SkippedSetting,
} from "../../../shared/settings/transfer.ts";
import { isAbsoluteAnyPlatform } from "../../../shared/system/platform-paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { realPathOr } from "./known-folders.ts";

export async function writeSettings(path: string, settings: SettingsStore): Promise<void> {
  const { profiles } = await settings.publicSettings();
  // Only the name and gateway address of each profile are copied, so nothing else that a profile
  // holds gets into the file. The number in the first field is what readExport looks for.
  const file: SettingsExportFile = {
    orvaneSettings: 1,
    note: translate("core.main.exportSettingsNote"),
    preferences: settings.prefs(),
    projects: settings.projects(),
    profiles: profiles.map(({ name, gatewayUrl }) => ({ name, gatewayUrl })),
  };
  await writeFile(path, `${JSON.stringify(file, null, 2)}\n`);
}

export interface ImportRules {
  readonly home: string;
  /** Whether the path lies in a folder of keys or credentials. */
  isSensitive(path: string): Promise<boolean>;
}

/**
 * Imports only settings that loosen no safeguard and run nothing. Returns what was imported and what was
 * skipped.
 */
export async function readSettings(
  path: string,
  settings: SettingsStore,
  rules: ImportRules,
): Promise<Omit<SettingsImportResult, "settings">> {
  const file = await readExport(path);
  const preferences = isRecord(file.preferences) ? file.preferences : {};
  const shortcutCheck = { platform: process.platform, current: settings.ownPrefs().shortcuts };
  // importablePrefs narrows the preferences before they reach the store. The count comes from the
  // list that setPreferences returns, not from the number of keys in the file.
  const applied = (await settings.setPreferences(importablePrefs(preferences, shortcutCheck))).length;

  // Has to follow setPreferences, because it compares the file with what now holds. A preference
  // that already had the file's value is thus not reported as skipped, although nothing changed.
  const leftOut = new Set<SkippedSetting>(
    preferenceKeys.filter((key) => key in preferences && !isInForce(key, preferences[key], settings)),
  );
  // Counts newly added projects only. A project that was already here can still be renamed or
  // pinned below, without raising this number.
  let projects = 0;
  // Each new project goes to the top of the list.
  for (const project of recordsIn(file.projects).toReversed()) {
    // One refused project doesn't stop the import. However many are refused, the set holds
    // "projects" once.
    if (typeof project.path !== "string" || !(await mayBecomeProject(project.path, settings, rules))) {
      leftOut.add("projects");
      continue;
    }
    if (!settings.getProject(project.path)) {
      await settings.addProject(project.path);
      projects++;
    }
    if (typeof project.name === "string") await settings.renameProject(project.path, project.name);
    // An import can pin a project but doesn't unpin one: false or a missing value leaves the pin
    // as it is.
    if (project.pinned === true) await settings.setProjectPinned(project.path, true);
    // Instructions and commands are reported, not imported, as they would steer agents or run on
    // this computer.
    if (isFilled(project.instructions)) leftOut.add("projectInstructions");
    const { setupScript, actions, lintLoop } = project;
    if (isFilled(setupScript) || (Array.isArray(actions) && actions.length > 0) || lintLoop) {
      leftOut.add("projectEnvironment");
    }
  }

  let profiles = 0;
  for (const { name, gatewayUrl } of recordsIn(file.profiles)) {
    // Profiles of the wrong shape are passed over without an entry in the skipped list.
    if (typeof name !== "string" || typeof gatewayUrl !== "string") continue;
    if (await settings.addProfileWithoutKey(name, gatewayUrl)) profiles++;
  }
  return { applied, projects, profiles, path, skipped: [...leftOut] };
}

/**
 * A file that can't be read and one that isn't valid JSON give the same message. A record without
 * the exact number 1 as its marker is refused as some other file.
 */
async function readExport(path: string): Promise<Readonly<Record<string, unknown>>> {
  let file: unknown;
  try {
    file = await readJson(path);
  } catch {
    throw new Error(translate("core.main.errors.invalidJsonFile"));
  }
  if (!isRecord(file) || file.orvaneSettings !== 1) {
    throw new Error(translate("core.main.errors.notOrvaneSettingsFile"));
  }
  return file;
}

/** Whether the person has this value here, with or without what the organisation adds. */
function isInForce(key: PreferenceKey, value: unknown, settings: SettingsStore): boolean {
  const own = settings.ownPrefs();
  // Shortcuts are compared by what each command in the file ends up with, not as whole maps.
  // Commands that the file doesn't mention have no influence, and an empty map counts as in force.
  if (key === "shortcuts" && isRecord(value)) {
    return Object.keys(value).every((id) => effectiveShortcut(id, value) === effectiveShortcut(id, own[key]));
  }
  return [own, settings.prefs()].some((prefs) => isDeepStrictEqual(prefs[key], value));
}

const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);

const isFilled = (value: unknown): boolean => typeof value === "string" && value.trim() !== "";

/** An imported list must not open folders to agents that the person would not add by hand. */
async function mayBecomeProject(
  path: string,
  settings: SettingsStore,
  { home, isSensitive }: ImportRules,
): Promise<boolean> {
  if (!isAbsoluteAnyPlatform(path)) return false;
  // Comes before realpath, which would throw for a path that doesn't exist.
  if ((await askFolder(path)) !== "folder") return false;
  const realPath = await realpath(path);
  // Resolved paths are used on both sides, so a symbolic link is judged by the folder it leads to.
  // The empty list of existing projects lets a known project pass, which the caller needs in order
  // to rename or pin it.
  const problem = classifyProjectFolder(realPath, {
    platform: process.platform,
    home: await realPathOr(home),
    appData: await realPathOr(settings.userDataDir()),
    worktrees: await realPathOr(await settings.worktreesDir()),
    existing: [],
  });
  return problem === undefined && !(await isSensitive(realPath));
}

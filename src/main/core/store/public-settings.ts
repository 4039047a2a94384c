/*
 * Builds the settings as windows get to see them, from the settings document, the store and some
 * facts about the app. Local project folders are looked up first, as this is the only step that
 * waits; the rest is then read in one go. The encrypted key of a profile is not passed on, only
 * whether there is one.
 */
import type { Secrets } from "../../../desktop/desktop.ts";
import { askFolder } from "../../../shared/node/ask-folder.ts";
import type { ProjectEntry } from "../../../shared/projects/project.ts";
import { policySummary, unionedListPreferences } from "../../../shared/settings/policy.ts";
import type { PublicProject, PublicSettings } from "../../../shared/settings/public-settings.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import type { Problems } from "../problems.ts";
import type { ConnectionStore } from "./connection.ts";
import type { McpServerStore } from "./mcp-servers.ts";
import type { PreferenceStore } from "./preferences.ts";
import type { SettingsDocument } from "./settings-document.ts";

/** Windows wait for the settings. They are told when a folder answers later. */
const patienceMs = 1_000;

export interface PublicSettingsFacts {
  readonly secrets: Pick<Secrets, "isAvailable">;
  readonly appVersion: string;
  readonly isPackaged: boolean;
  readonly platform: Platform;
  readonly problems: Pick<Problems, "list">;
}

export async function readPublicSettings(
  document: SettingsDocument,
  store: PreferenceStore & ConnectionStore & McpServerStore,
  { secrets, appVersion, isPackaged, platform, problems }: PublicSettingsFacts,
): Promise<PublicSettings> {
  // The folders are asked at the same time, so several slow ones don't add up their waiting times.
  const projects = await Promise.all(document.current.projects.map(markMissing));
  // No awaits from here on, so that all parts are consistent.
  const { current } = document;
  // Also stands in for the active profile's own key below, and without a key no signed-in account
  // is reported.
  const hasKey = store.hasKey();
  const own = store.ownPrefs();
  // These are spread after store.prefs() in the result, so for the listed keys the values from
  // ownPrefs win.
  const ownLists = Object.fromEntries(unionedListPreferences.map((key) => [key, own[key]]));
  return {
    ...store.prefs(),
    ...ownLists,
    managed: policySummary(store.managedPolicy(), appVersion, store.policyStatus()),
    gatewayUrl: current.gatewayUrl,
    hasKey,
    projects,
    sshConnections: current.sshConnections,
    profiles: current.profiles.map(({ id, name, gatewayUrl, encryptedKey }) => ({
      id,
      name,
      gatewayUrl,
      hasKey: id === current.activeProfileId ? hasKey : encryptedKey !== null,
    })),
    activeProfileId: current.activeProfileId,
    signedInAs: hasKey ? current.signedInAs : null,
    mcpServers: store.mcpServers(),
    hooks: current.hooks,
    schedules: current.schedules,
    keychainAvailable: platform === "darwin" || secrets.isAvailable,
    packaged: isPackaged,
    ...(problems.list().length > 0 && { problems: problems.list() }),
  };
}

/**
 * A remote project is passed on unchecked, as its folder isn't on this machine. For a local one,
 * any answer but "folder" counts as missing. The mark is put on a copy, so it doesn't get into the
 * settings document.
 */
async function markMissing(project: ProjectEntry): Promise<PublicProject> {
  if (project.remote || (await askFolder(project.path, patienceMs)) === "folder") return project;
  return { ...project, missing: true };
}

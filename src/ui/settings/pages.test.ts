/*
 * Checks the settings pages as a whole: together they must cover the preferences, and their row
 * ids must be unique. It builds the entries of each page from fixed facts without rendering them,
 * and compares the ids with the preference keys. This relies on a preference's row using its key
 * as the id.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { defaultPreferences, type PreferenceKey, preferenceKeys } from "../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { managedPolicyDefault } from "../base/state/policy.ts";
import { settingsPages } from "./pages.ts";

/** Changed through a list or another row, or set by the application itself. */
const withoutOwnRow: readonly PreferenceKey[] = [
  "mcpAlwaysAllow",
  "localAgentModels",
  "disabledSkills",
  "readClaudeSkills",
  "disabledRules",
  "readCursorRules",
  "shortcuts",
  "telemetryAsked",
  "permissionsSetupDone",
];

const settings: PublicSettings = {
  ...defaultPreferences,
  currency: "EUR",
  managed: managedPolicyDefault,
  gatewayUrl: "https://gateway.example.com",
  hasKey: false,
  projects: [],
  sshConnections: [],
  profiles: [],
  activeProfileId: null,
  signedInAs: null,
  mcpServers: [],
  hooks: [],
  schedules: [],
  keychainAvailable: true,
  packaged: true,
};

test("every preference has a row, and no two rows share an id", () => {
  vi.stubGlobal("window", { orvane: {} });
  onTestFinished(() => void vi.unstubAllGlobals());
  // isAdmin has to be true, because the connection page leaves out the timeout and retry rows for
  // everybody else.
  const facts = {
    settings,
    models: [],
    account: undefined,
    isAdmin: true,
    isAdvancedOpen: true,
    facilities: undefined,
  };
  const ids = settingsPages.flatMap((page) => page.entries(facts)).map(({ id }) => id);
  expect(preferenceKeys.filter((key) => !ids.includes(key) && !withoutOwnRow.includes(key))).toEqual([]);
  // Keeps each id that already occurred earlier: for a, b, a the last one has index 2 but indexOf
  // 0, so the failure lists a.
  expect(ids.filter((id, index) => ids.indexOf(id) !== index)).toEqual([]);
});

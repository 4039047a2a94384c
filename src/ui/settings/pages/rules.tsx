/*
 * Defines the "rules" page: a switch for reading Cursor rules, followed by the manager for the
 * rules themselves.
 */
import { switchSetting } from "../rows/setting-rows.tsx";
import { RulesManager } from "../rules/rules-manager.tsx";
import { entryTexts, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "rules",
  entries: () => [
    switchSetting("readCursorRules", "settings.rules.readCursor"),
    {
      id: "rules-manager",
      ...entryTexts("settings.rules.manager"),
      isSelfTitled: true,
      node: <RulesManager />,
    },
  ],
};

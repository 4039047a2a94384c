/*
 * Lists one editor per shortcut group, headed by a reset row while at least one shortcut is
 * customised.
 */
import { shortcutGroups } from "../../../shared/settings/shortcuts.ts";
import { actionEntry } from "../rows/action-row.tsx";
import type { SettingsPage } from "../settings-page.ts";
import { ResetShortcuts } from "../shortcuts/reset-shortcuts.tsx";
import { ShortcutGroupEditor } from "../shortcuts/shortcut-group-editor.tsx";
import { groupKeywords, groupLabel } from "../shortcuts/shortcut-groups.ts";

export const page: SettingsPage = {
  section: "shortcuts",
  // With an empty shortcuts object the reset row is left out. The keywords are built from the
  // current overrides, so they have to be computed again when those change.
  entries: ({ settings: { shortcuts } }) => [
    ...(Object.keys(shortcuts).length > 0
      ? [actionEntry("shortcuts-reset-all", "settings.shortcuts.customized", <ResetShortcuts />)]
      : []),
    ...shortcutGroups.map((group) => ({
      id: `shortcuts-${group}`,
      title: groupLabel(group),
      keywords: groupKeywords(group, shortcuts),
      isSelfTitled: true,
      node: <ShortcutGroupEditor group={group} />,
    })),
  ],
};

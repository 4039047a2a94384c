/*
 * Defines the "hooks" page, whose single entry hands everything to HooksManager.
 */
import { HooksManager } from "../hooks/hooks-manager.tsx";
import { entryTexts, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "hooks",
  entries: () => [{ id: "hooks-manager", ...entryTexts("settings.hooks"), node: <HooksManager /> }],
};

/*
 * Defines the "localAgents" page, whose single entry leaves all the content to
 * LocalAgentsSettings.
 */
import { LocalAgentsSettings } from "../local-agents/local-agents-settings.tsx";
import { entryTexts, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "localAgents",
  entries: () => [
    { id: "local-agents", ...entryTexts("settings.localAgents"), node: <LocalAgentsSettings /> },
  ],
};

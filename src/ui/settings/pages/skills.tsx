/*
 * Lists the skills section: a switch for reading Claude skills, followed by the manager component
 * as a hand-built entry.
 */
import { switchSetting } from "../rows/setting-rows.tsx";
import { entryTexts, type SettingsPage } from "../settings-page.ts";
import { SkillsManager } from "../skills/skills-manager.tsx";

export const page: SettingsPage = {
  section: "skills",
  entries: () => [
    switchSetting("readClaudeSkills", "settings.skills.readClaude"),
    { id: "skills-manager", ...entryTexts("settings.skills.manager"), node: <SkillsManager /> },
  ],
};

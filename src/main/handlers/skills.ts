import type { Handlers } from "../../bridge/operations.ts";
import { translate } from "../../shared/texts/translate.ts";
import { listFolder } from "../engine/instructions/folder-scans.ts";
import { claudeSkillsFolder } from "../engine/instructions/instruction-folders.ts";
import { createExampleSkill } from "../engine/instructions/write-instructions.ts";
import {
  addedProjectPath,
  folderOf,
  type InstructionServices,
  listedFolders,
  openOwnFolder,
} from "./support/instruction-places.ts";

export function skillHandlers(services: InstructionServices): Handlers<"skills"> {
  const { settings, library, desktop } = services;
  const claudeDir = claudeSkillsFolder(library.home);
  const hasClaudeDir = async () => (await listFolder(claudeDir)) !== undefined;
  return {
    async skillsList(givenPath) {
      const projectPath = addedProjectPath(settings, givenPath);
      return {
        skills: (await library.skills(projectPath)).map(({ info }) => info),
        ...listedFolders(services, "skills", projectPath),
        ...(settings.prefs().readClaudeSkills && (await hasClaudeDir()) && { claudeDir }),
      };
    },
    async skillsOpenFolder({ scope, projectPath }) {
      if (scope !== "claude") return openOwnFolder(services, "skills", { scope, projectPath });
      if (!(await hasClaudeDir())) throw new Error(translate("core.skills.errors.claudeDirNotFound"));
      await desktop.openPath(claudeDir);
      return { path: claudeDir };
    },
    skillsCreateExample: async (place) => ({
      path: await createExampleSkill(await folderOf(services, "skills", place)),
    }),
  };
}

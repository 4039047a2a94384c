import { anyText, listOf, oneOf, optional, optionalText, record, text } from "../../bridge/arguments.ts";
import type { Handlers } from "../../bridge/operations.ts";
import { isRecord } from "../../shared/is-record.ts";
import { ruleModeList } from "../../shared/settings/rules.ts";
import { translate } from "../../shared/texts/translate.ts";
import { createRuleFile } from "../engine/instructions/write-instructions.ts";
import {
  addedProjectPath,
  folderOf,
  type InstructionServices,
  listedFolders,
  openOwnFolder,
} from "./support/instruction-places.ts";

const readFields = record({
  projectPath: optionalText,
  mode: optional(oneOf(ruleModeList)),
  description: optional(text),
  globs: listOf(text),
});

export function ruleHandlers(services: InstructionServices): Handlers<"rules"> {
  const { settings, library } = services;
  return {
    async rulesList(givenPath) {
      const projectPath = addedProjectPath(settings, givenPath);
      return { rules: await library.rules(projectPath), ...listedFolders(services, "rules", projectPath) };
    },
    async rulesCreate(given) {
      if (!isRecord(given)) throw new Error(translate("core.rules.errors.invalidCreateData"));
      const { projectPath, mode = "always", description = "", globs } = readFields(given);
      const scope = given.scope === "project" ? "project" : "global";
      const folder = await folderOf(services, "rules", { scope, projectPath });
      const name = anyText(given.name);
      if (name.trim() === "") throw new Error(translate("core.rules.errors.emptyName"));
      return {
        path: await createRuleFile(folder, { name, description, mode, globs, body: anyText(given.body) }),
      };
    },
    async rulesUpdate(given) {
      if (!isRecord(given)) throw new Error(translate("core.rules.errors.invalidUpdateData"));
      const key = optionalText(given.key);
      if (!key) throw new Error(translate("core.rules.errors.missingKey"));
      const { projectPath, mode, description, globs } = readFields(given);
      const path = await library.updateRule({
        key,
        projectPath: addedProjectPath(settings, projectPath),
        mode,
        description,
        globs: Array.isArray(given.globs) ? globs : undefined,
      });
      return { path };
    },
    rulesOpenFolder: (place) => openOwnFolder(services, "rules", place),
  };
}

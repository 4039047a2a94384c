import { isAbsolute } from "node:path";
import type { RuleInfo, RuleUpdate } from "../../../shared/settings/rules.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { createRuleFiles, listRules } from "./list-rules.ts";
import { createSkillFiles, type FoundSkill, listSkills } from "./list-skills.ts";
import { updateRuleFile } from "./write-instructions.ts";

type LibrarySettings = Pick<SettingsStore, "prefs" | "getProject">;

/** The person's skills and rules, as they are on the disk at the moment of each call. */
export class InstructionLibrary {
  readonly home: string;
  private readonly settings: LibrarySettings;
  private readonly skillFiles = createSkillFiles();
  private readonly ruleFiles = createRuleFiles();
  private lastUpdate: Promise<unknown> = Promise.resolve();

  constructor(settings: LibrarySettings, home: string) {
    this.settings = settings;
    this.home = home;
  }

  /** The project's folder, unless it lies on a server. */
  localFolderOf(projectPath: string | undefined): string | undefined {
    const isLocal = projectPath && isAbsolute(projectPath) && !this.settings.getProject(projectPath)?.remote;
    return isLocal ? projectPath : undefined;
  }

  skills(projectPath?: string): Promise<readonly FoundSkill[]> {
    const { disabledSkills, readClaudeSkills } = this.settings.prefs();
    return listSkills(this.skillFiles, {
      home: this.home,
      projectPath: this.localFolderOf(projectPath),
      disabledSkills,
      readClaudeSkills,
    });
  }

  rules(projectPath?: string): Promise<readonly RuleInfo[]> {
    const { disabledRules, readCursorRules } = this.settings.prefs();
    const project = projectPath
      ? {
          path: projectPath,
          isLocal: this.localFolderOf(projectPath) !== undefined,
          instructions: this.settings.getProject(projectPath)?.instructions,
        }
      : undefined;
    return listRules(this.ruleFiles, { home: this.home, project, disabledRules, readCursorRules });
  }

  /** Updates run one after another: leaving a field and choosing a mode can change one file in one click. */
  updateRule(update: RuleUpdate): Promise<string> {
    const updating = this.lastUpdate.then(async () => {
      const rules = await this.rules(update.projectPath);
      return updateRuleFile(
        rules.find(({ key }) => key === update.key),
        update,
      );
    });
    this.lastUpdate = Promise.allSettled([updating]);
    return updating;
  }
}

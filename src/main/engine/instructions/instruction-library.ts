import { isAbsolute } from "node:path";
import { askFolder } from "../../../shared/node/ask-folder.ts";
import { createQueue } from "../../../shared/queue.ts";
import type { RuleInfo, RuleUpdate } from "../../../shared/settings/rules.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { StampChecker } from "./file-stamps.ts";
import { FolderScans } from "./folder-scans.ts";
import { listRules } from "./list-rules.ts";
import { type FoundSkill, listSkills } from "./list-skills.ts";
import { updateRuleFile } from "./write-instructions.ts";

type LibrarySettings = Pick<SettingsStore, "prefs" | "getProject">;

/** The person's skills and rules, as they are on the disk at the moment of each call. */
export class InstructionLibrary {
  readonly home: string;
  private readonly settings: LibrarySettings;
  private readonly checker = new StampChecker();
  private readonly skillScans = new FolderScans<FoundSkill>(this.checker);
  private readonly ruleScans = new FolderScans<RuleInfo>(this.checker);
  private readonly enqueueUpdate = createQueue();

  constructor(settings: LibrarySettings, home: string) {
    this.settings = settings;
    this.home = home;
  }

  /** The project's folder, unless it lies on a server. */
  localFolderOf(projectPath: string | undefined): string | undefined {
    const isLocal = projectPath && isAbsolute(projectPath) && !this.settings.getProject(projectPath)?.remote;
    return isLocal ? projectPath : undefined;
  }

  async skills(projectPath?: string): Promise<readonly FoundSkill[]> {
    const projectFolder = await this.answeringFolderOf(projectPath);
    const { disabledSkills, readClaudeSkills } = this.settings.prefs();
    return listSkills(this.skillScans, {
      home: this.home,
      projectPath: projectFolder,
      disabledSkills,
      readClaudeSkills,
    });
  }

  async rules(projectPath?: string): Promise<readonly RuleInfo[]> {
    const projectFolder = await this.answeringFolderOf(projectPath);
    const { disabledRules, readCursorRules } = this.settings.prefs();
    const project = projectPath
      ? {
          path: projectPath,
          isLocal: projectFolder !== undefined,
          instructions: this.settings.getProject(projectPath)?.instructions,
        }
      : undefined;
    return listRules(this.ruleScans, { home: this.home, project, disabledRules, readCursorRules });
  }

  /** What lies on a drive that doesn't answer must not hold up the rest of the list. */
  private async answeringFolderOf(projectPath: string | undefined): Promise<string | undefined> {
    const folder = this.localFolderOf(projectPath);
    return folder !== undefined && (await askFolder(folder)) !== "silent" ? folder : undefined;
  }

  /** Updates run one after another: leaving a field and choosing a mode can change one file in one click. */
  updateRule(update: RuleUpdate): Promise<string> {
    return this.enqueueUpdate(async () => {
      const rules = await this.rules(update.projectPath);
      return updateRuleFile(
        rules.find(({ key }) => key === update.key),
        update,
      );
    });
  }
}

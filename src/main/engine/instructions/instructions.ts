/*
 * Turns the library's current lists into what each consumer needs: skills to offer, a prompt block
 * for a task, rule text for a review, and sources with paths for the guard. Each call asks the
 * library again, so edits on the disk count without a restart. Rules for tasks and reviews first
 * pass the repository approval, while the guard gets them unfiltered.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { Instructions } from "../engine-parts.ts";
import type { InstructionLibrary } from "./instruction-library.ts";
import { enabledSkills, readSkill } from "./list-skills.ts";
import { type ApprovalStore, type ConfirmRepoRules, RepositoryRules } from "./repository-rules.ts";
import { rulesPromptBlock } from "./rules-prompt.ts";

export interface InstructionsOptions {
  readonly settings: ApprovalStore;
  readonly library: InstructionLibrary;
  readonly confirmRepoRules: ConfirmRepoRules;
}

/** Brings the person's skills and rules to the agent, the reviewer and the guard. */
export function createInstructions({
  settings,
  library,
  confirmRepoRules,
}: InstructionsOptions): Instructions {
  // One instance serves all threads, because it remembers the questions already asked for each
  // project.
  const repository = new RepositoryRules(settings, confirmRepoRules);
  return {
    async skillsFor({ summary }) {
      // Leaves at most one skill per name. The text isn't loaded here; `read` fetches it when
      // called.
      return enabledSkills(await library.skills(summary.projectPath)).map((skill) => {
        const { name, description } = skill.info;
        return { name, description, folder: skill.folder, read: () => readSkill(skill) };
      });
    },

    async rulesFor(thread, session, occasion) {
      const { projectPath, remote } = thread.summary;
      const rules = await library.rules(projectPath);
      // Must come before `approvedOf`, which looks up the stored answer. Occasions without a
      // message never ask.
      if (occasion.message !== undefined) await repository.askIfNeeded(thread, rules);
      return rulesPromptBlock(
        repository.approvedOf(projectPath, rules),
        { ...occasion, readsFiles: !remote },
        session.toldRules,
      );
    },

    // Doesn't ask: rules still lacking a yes are just left out.
    async reviewRules(projectPath, touchedFiles) {
      const rules = repository.approvedOf(projectPath, await library.rules(projectPath));
      return rulesPromptBlock(rules, { touchedFiles, readsFiles: false }).text;
    },

    // Guards can only forbid, so they need no approval.
    async guardTexts(projectPath) {
      const found = await Promise.all([library.rules(projectPath), library.skills(projectPath)]);
      const rules = found[0].filter(({ enabled }) => enabled);
      const skills = enabledSkills(found[1]);
      // A skill with a folder contributes the whole folder, so files beside SKILL.md are covered;
      // a single-file skill contributes its file. Typed project instructions have no file, and
      // their undefined path is filtered out below.
      const paths = [
        ...rules.map(({ filePath }) => filePath),
        ...skills.map(({ info, folder = info.filePath }) => folder),
      ];
      return {
        rules: rules.map(({ name, body }) => ({
          source: `${translate("core.permissions.ruleSource")}: ${name}`,
          text: body,
        })),
        skills: skills.map(({ info, guardText = "" }) => ({
          source: `${translate("core.permissions.skillSource")}: ${info.name}`,
          text: guardText,
          isSkill: true,
        })),
        paths: paths.filter((path) => path !== undefined),
      };
    },
  };
}

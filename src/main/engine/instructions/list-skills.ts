import type { Dirent } from "node:fs";
import { extname, join } from "node:path";
import { type ParsedSkill, parseSkillFile } from "../../../agent/tools/skill-file.ts";
import type { SkillInfo, SkillScope } from "../../../shared/settings/skills.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { type Folder, findLinkProblem, InstructionFiles, openFolder } from "./instruction-files.ts";
import { claudeSkillsFolder, legacyFolder, mergeWithLegacy, ownFolder } from "./instruction-folders.ts";

const maxSkillBytes = 1_000_000;
const maxGuardChars = 60_000;

export interface SkillQuery {
  readonly home: string;
  /** The folder of a project on this computer. */
  readonly projectPath?: string;
  readonly disabledSkills: readonly string[];
  readonly readClaudeSkills: boolean;
}

/** A skill as windows see it, and what only the engine needs of it. */
export interface FoundSkill {
  readonly info: SkillInfo;
  /** Absent for a skill that is a single file. */
  readonly folder?: string;
  /** The beginning of its file, which the guard searches for prohibitions. */
  readonly guardText: string;
}

interface SkillText extends Omit<ParsedSkill, "instructions"> {
  readonly guardText: string;
}

interface ScannedSkill extends Omit<SkillText, "problem"> {
  readonly filePath: string;
  readonly folder?: string;
  readonly incompatibleReason?: string;
}

type SkillFiles = InstructionFiles<SkillText>;

export const createSkillFiles = (): SkillFiles => new InstructionFiles(maxSkillBytes);

/** In order of precedence: the project's skills, the global ones, those of Claude Code. */
export async function listSkills(files: SkillFiles, query: SkillQuery): Promise<readonly FoundSkill[]> {
  const { home, projectPath, readClaudeSkills } = query;
  const [project, global, claude] = await Promise.all([
    projectPath ? scanWithLegacy(files, projectPath) : [],
    scanWithLegacy(files, home),
    readClaudeSkills ? scanSkillFolder(files, claudeSkillsFolder(home)) : [],
  ]);
  const disabled = new Set(query.disabledSkills);
  const winningScopes = new Map<string, SkillScope>();
  const describe = (scope: SkillScope) => (skill: ScannedSkill) => {
    const { name, description, disabledInFile, filePath, folder, guardText, incompatibleReason } = skill;
    const compatible = incompatibleReason === undefined;
    if (compatible && !winningScopes.has(nameOf(skill))) winningScopes.set(nameOf(skill), scope);
    const winner = compatible ? winningScopes.get(nameOf(skill)) : scope;
    const overriddenBy = winner === scope || winner === "claude" ? undefined : winner;
    const key = `${scope === "project" ? `project:${projectPath}` : scope}:${nameOf(skill)}`;
    const info: SkillInfo = {
      key,
      name,
      description,
      scope,
      ...(scope === "project" && { projectPath }),
      filePath,
      disabledInFile,
      compatible,
      ...(!compatible && { incompatibleReason }),
      enabled: compatible && !disabledInFile && !disabled.has(key),
      ...(overriddenBy && { overriddenBy }),
      ...(overriddenBy === "project" && { overriddenByProject: true }),
    };
    return { info, folder, guardText };
  };
  return [
    ...project.map(describe("project")),
    ...global.map(describe("global")),
    ...claude.map(describe("claude")),
  ];
}

/** For each name the usable skill of highest precedence, if that one is switched on. */
export function enabledSkills(skills: readonly FoundSkill[]): readonly FoundSkill[] {
  const winners = new Map<string, FoundSkill>();
  for (const skill of skills) {
    if (skill.info.compatible && !winners.has(nameOf(skill.info))) winners.set(nameOf(skill.info), skill);
  }
  return [...winners.values()].filter(({ info }) => info.enabled);
}

const nameOf = ({ name }: { readonly name: string }): string => name.trim().toLowerCase();

async function scanWithLegacy(files: SkillFiles, root: string): Promise<readonly ScannedSkill[]> {
  const [own, legacy] = await Promise.all([
    scanSkillFolder(files, ownFolder(root, "skills")),
    scanSkillFolder(files, legacyFolder(root, "skills")),
  ]);
  return mergeWithLegacy(own, legacy, nameOf);
}

async function scanSkillFolder(files: SkillFiles, path: string): Promise<readonly ScannedSkill[]> {
  const folder = await openFolder(path);
  if (!folder) return [];
  const visible = folder.entries.filter(({ name }) => !name.startsWith("."));
  const skills = await Promise.all(
    visible.map((entry) => scanEntry(files, folder, join(path, entry.name), entry)),
  );
  return skills.filter((skill) => skill !== undefined);
}

async function scanEntry(
  files: SkillFiles,
  skillsFolder: Folder,
  path: string,
  entry: Dirent,
): Promise<ScannedSkill | undefined> {
  const folder = entry.isDirectory() ? path : undefined;
  const extension = folder ? "" : extname(entry.name);
  const isMarkdown = extension.toLowerCase() === ".md";
  const fallbackName = isMarkdown ? entry.name.slice(0, -extension.length) : entry.name;
  const unusable = (incompatibleReason: string, filePath = path): ScannedSkill => ({
    name: fallbackName,
    description: "",
    disabledInFile: false,
    guardText: "",
    filePath,
    incompatibleReason,
  });

  if (entry.isSymbolicLink()) {
    // What a link inside the folder leads to is listed under its own name.
    const problem = await findLinkProblem(skillsFolder, path);
    return problem === undefined ? undefined : unusable(problem);
  }
  if (!folder && !entry.isFile()) return undefined;
  if (!folder && !isMarkdown) {
    const ext = extension || translate("core.skills.noExtension");
    return unusable(translate("core.skills.errors.unsupportedFormat", { ext }));
  }

  const filePath = folder ? join(folder, "SKILL.md") : path;
  const result = await files.read(skillsFolder, filePath, (text) => {
    const { instructions: _, ...skill } = parseSkillFile(text, fallbackName);
    return { ...skill, guardText: text.slice(0, maxGuardChars) };
  });
  if (result.kind === "unusable") return unusable(result.reason, filePath);
  if (result.kind === "missing")
    return folder ? unusable(translate("core.skills.errors.missingSkillMd")) : undefined;
  const { problem, name, description, disabledInFile, guardText } = result.value;
  return {
    name: name.trim() || translate("core.skills.unnamed"),
    description,
    disabledInFile,
    guardText,
    filePath,
    folder,
    incompatibleReason: problem && translate(`core.skills.errors.${problem}`),
  };
}

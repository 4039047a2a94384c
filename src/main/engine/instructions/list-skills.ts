/*
 * Finds skills in the project, home and Claude folders, and decides which one counts when several
 * share a name. A scan turns each folder entry into a skill, and the merged list is then compared
 * by name and checked against the preferences. Unusable and overridden skills stay in the list
 * with the cause noted; `enabledSkills` narrows it to those in effect. The text for the agent is
 * read anew by `readSkill`, not kept from the scan.
 */
import type { Dirent } from "node:fs";
import { dirname, extname, join } from "node:path";
import { parseSkillFile } from "../../../agent/tools/skill-file.ts";
import { realPathAllowingMissing } from "../../../shared/node/paths.ts";
import type { SkillInfo, SkillScope } from "../../../shared/settings/skills.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { FolderReader, type FolderScans } from "./folder-scans.ts";
import { claudeSkillsFolder, legacyFolder, mergeWithLegacy, ownFolder } from "./instruction-folders.ts";

/**
 * Applies both when scanning and when a skill is read later.
 */
const maxSkillBytes = 1_000_000;
const maxGuardChars = 60_000;

export interface SkillQuery {
  readonly home: string;
  /** The folder of a project on this computer. */
  readonly projectPath?: string;
  /**
   * Keys in the form that `placeSkill` builds.
   */
  readonly disabledSkills: readonly string[];
  readonly readClaudeSkills: boolean;
}

/** A skill as windows see it, and what only the engine needs of it. */
export interface FoundSkill {
  readonly info: SkillInfo;
  /** Absent for a skill that is a single file. */
  readonly folder?: string;
  /** The beginning of its file, which the guard searches for prohibitions. */
  readonly guardText?: string;
}

type ScannedSkill = Omit<FoundSkill, "info"> &
  Pick<SkillInfo, "name" | "description" | "filePath" | "disabledInFile" | "incompatibleReason">;

/** In order of precedence: the project's skills, the global ones, those of Claude Code. */
export async function listSkills(
  scans: FolderScans<FoundSkill>,
  query: SkillQuery,
): Promise<readonly FoundSkill[]> {
  const { home, projectPath, readClaudeSkills } = query;
  const scan = (path: string, scope: SkillScope) => {
    // Only project skills carry the project, so global and Claude keys are the same in every
    // project.
    const project = scope === "project" ? projectPath : undefined;
    return scans.scan(path, { role: scope, project }, async (entry, folder) => {
      const skill = await scanEntry(folder, join(path, entry.name), entry);
      return skill && placeSkill(skill, scope, project);
    });
  };
  const scanWithLegacy = async (root: string, scope: SkillScope) => {
    const [own, legacy] = await Promise.all([
      scan(ownFolder(root, "skills"), scope),
      scan(legacyFolder(root, "skills"), scope),
    ]);
    return mergeWithLegacy(own, legacy, nameOf);
  };
  // `winnersOf` takes the first skill of a name, so the order of this array is the precedence
  // itself.
  const scanned = await Promise.all([
    projectPath ? scanWithLegacy(projectPath, "project") : [],
    scanWithLegacy(home, "global"),
    readClaudeSkills ? scan(claudeSkillsFolder(home), "claude") : [],
  ]);

  const skills = scanned.flat();
  // Chosen before the preferences are applied, so switching off a winner doesn't promote the next
  // skill of its name.
  const winners = winnersOf(skills);
  const disabled = new Set(query.disabledSkills);
  return skills.map((skill) => {
    const { info } = skill;
    // An incompatible skill is never marked as overridden; its own problem is what gets shown.
    const winner = info.compatible ? winners.get(nameOf(skill))?.info.scope : undefined;
    // With "deploy" in the project and "Deploy" in the home folder, the winner's scope is
    // "project": the global skill is marked as overridden by it, the project's own is not. Claude
    // skills come last, so they can't override another scope.
    const overriddenBy = winner === info.scope || winner === "claude" ? undefined : winner;
    if (!overriddenBy && !disabled.has(info.key)) return skill;
    // Being overridden leaves `enabled` as it was. Whoever needs the skills in effect must go
    // through `enabledSkills`.
    const enabled = info.enabled && !disabled.has(info.key);
    const overriddenByProject = overriddenBy === "project" || undefined;
    return { ...skill, info: { ...info, enabled, overriddenBy, overriddenByProject } };
  });
}

/** The skill's file as it is now, which may have become a link. Undefined if it can't be used any more. */
export async function readSkill({ info, folder }: FoundSkill): Promise<string | undefined> {
  // The parent of a skill's folder, or of its single file, is the skills folder itself. Its real
  // path and the project's are resolved again, so the reader judges links by the present state of
  // the disk.
  const { filePath, projectPath } = info;
  const [skills, project] = await Promise.all([
    realPathAllowingMissing(dirname(folder ?? filePath)),
    projectPath && realPathAllowingMissing(projectPath),
  ]);
  const file = await new FolderReader(skills, project).read(filePath, maxSkillBytes);
  return file.kind === "text" ? file.text : undefined;
}

/** A winner that is switched off still hides the others of its name. */
export const enabledSkills = (skills: readonly FoundSkill[]): readonly FoundSkill[] =>
  [...winnersOf(skills).values()].filter(({ info }) => info.enabled);

/** For each name, the usable skill of highest precedence. */
function winnersOf(skills: readonly FoundSkill[]): ReadonlyMap<string, FoundSkill> {
  const winners = new Map<string, FoundSkill>();
  for (const skill of skills) {
    // Without the check for compatibility, a broken project skill would hide a working global one.
    if (skill.info.compatible && !winners.has(nameOf(skill))) winners.set(nameOf(skill), skill);
  }
  return winners;
}

/**
 * Names that differ only in case count as the same skill.
 */
const nameOf = ({ info }: FoundSkill): string => info.name.toLowerCase();

function placeSkill(
  { folder, guardText, ...skill }: ScannedSkill,
  scope: SkillScope,
  projectPath?: string,
): FoundSkill {
  const compatible = skill.incompatibleReason === undefined;
  // Built from the skill's name, not its file name: "Deploy" gives "global:deploy", or
  // "project:/work/app:deploy" in a project. Renaming it inside the file therefore detaches it
  // from an entry in `disabledSkills`.
  const key = `${scope}:${projectPath ? `${projectPath}:` : ""}${skill.name.trim().toLowerCase()}`;
  const enabled = compatible && !skill.disabledInFile;
  return { info: { ...skill, key, scope, projectPath, compatible, enabled }, folder, guardText };
}

/**
 * Accepts a folder with a SKILL.md or a single Markdown file. Undefined means the entry isn't
 * listed at all.
 */
async function scanEntry(
  reader: FolderReader,
  path: string,
  entry: Dirent,
): Promise<ScannedSkill | undefined> {
  if (entry.name.startsWith(".")) return undefined;
  const link = entry.isSymbolicLink() ? await reader.followLink(path) : undefined;
  if (link?.kind === "own") return undefined;
  // For a link that can be followed, the target decides between folder and file; otherwise the
  // entry itself does.
  const status = link?.kind === "other" ? link.status : entry;
  const folder = status.isDirectory() ? path : undefined;
  // A folder has no extension, so "deploy.v2" keeps its full name as the fallback.
  const extension = folder ? "" : extname(entry.name);
  const isMarkdown = extension.toLowerCase() === ".md";
  const fallbackName = isMarkdown ? entry.name.slice(0, -extension.length) : entry.name;
  const unusable = (incompatibleReason: string, filePath = path): ScannedSkill => ({
    name: fallbackName,
    description: "",
    disabledInFile: false,
    filePath,
    incompatibleReason,
  });

  // Must precede the next check: an unusable link is neither a folder nor a file by its own entry,
  // and would vanish without its reason.
  if (link?.kind === "unusable") return unusable(link.reason);
  if (!folder && !status.isFile()) return undefined;
  // A file such as "deploy.txt" is listed with ".txt" in its message, so the person learns why it
  // doesn't work.
  if (!folder && !isMarkdown) {
    const ext = extension || translate("core.skills.noExtension");
    return unusable(translate("core.skills.errors.unsupportedFormat", { ext }));
  }

  // For a linked skill this stays the path through the link, not the target's, so a later read
  // follows the link afresh.
  const filePath = folder ? join(folder, "SKILL.md") : path;
  const file = await reader.read(filePath, maxSkillBytes);
  if (file.kind === "unusable") return unusable(file.reason, filePath);
  // A folder without SKILL.md is reported, but a single file that disappeared since the listing is
  // dropped.
  if (file.kind === "missing")
    return folder ? unusable(translate("core.skills.errors.missingSkillMd")) : undefined;
  const { problem, name, description, disabledInFile } = parseSkillFile(file.text, fallbackName);
  // A parsing problem doesn't discard the skill: its name and text are kept, and `placeSkill`
  // marks it incompatible and not enabled.
  return {
    name: name.trim() || translate("core.skills.unnamed"),
    description,
    disabledInFile,
    filePath,
    folder,
    guardText: file.text.slice(0, maxGuardChars),
    incompatibleReason: problem && translate(`core.skills.errors.${problem}`),
  };
}

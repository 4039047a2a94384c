/*
 * Creates the example skill and new rule files, and rewrites the header of existing rules. Both
 * creators go through `writeIfNew`, which refuses to overwrite, while an update replaces the file
 * on purpose and keeps its permissions.
 */
import { mkdir, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import { exampleSkillName, exampleSkillText } from "../../../shared/settings/example-skill.ts";
import type { RuleInfo, RuleUpdate } from "../../../shared/settings/rules.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { type RuleContent, ruleSlug, serializeRuleFile } from "./rule-file.ts";

/** Returns the path of its "SKILL.md". An existing one is left as it is. */
export async function createExampleSkill(skillsFolder: string): Promise<string> {
  const folder = join(skillsFolder, exampleSkillName());
  await mkdir(folder, { recursive: true });
  const path = join(folder, "SKILL.md");
  // The result is ignored because an existing file serves just as well.
  await writeIfNew(path, exampleSkillText());
  return path;
}

/** Returns the path of the new file, which never replaces another. */
export async function createRuleFile(rulesFolder: string, rule: RuleContent): Promise<string> {
  const slug = ruleSlug(rule.name);
  // A rule with an empty body would be left out of the prompt in every mode but "agent_requested",
  // so a starter text fills it.
  const body = rule.body.trim() || `# ${slug}\n\n${translate("core.rules.starterBody")}`;
  const text = serializeRuleFile({ ...rule, body });
  await mkdir(rulesFolder, { recursive: true });
  // With "style.md" taken, "style-2.md" is tried, then "style-3.md". Any failure other than an
  // existing file is thrown and ends the loop.
  for (let number = 1; ; number++) {
    const path = join(rulesFolder, number === 1 ? `${slug}.md` : `${slug}-${number}.md`);
    if (await writeIfNew(path, text)) return path;
  }
}

/** Writes the header anew, without the keys that `serializeRuleFile` doesn't know. */
export async function updateRuleFile(rule: RuleInfo | undefined, update: RuleUpdate): Promise<string> {
  if (!rule?.filePath || rule.readOnly) throw new Error(translate("core.rules.errors.cannotEdit"));
  // Only undefined keeps the old value; an empty description or list clears it.
  const { mode = rule.mode, description = rule.description, globs = rule.globs } = update;
  // `stat` includes the file type in the mode: 0o100644 becomes 0o644.
  const permissions = (await stat(rule.filePath)).mode & 0o777;
  // The body comes from the given rule, not from a new read of the file.
  await writeFileAtomic(rule.filePath, serializeRuleFile({ ...rule, mode, description, globs }), permissions);
  return rule.filePath;
}

async function writeIfNew(path: string, text: string): Promise<boolean> {
  try {
    // The flag "wx" makes checking and creating one step, so a file that appears in between isn't
    // overwritten.
    await writeFile(path, text, { flag: "wx" });
    return true;
  } catch (error) {
    if (errorCode(error) === "EEXIST") return false;
    throw error;
  }
}

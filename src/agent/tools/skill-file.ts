import { parseFrontMatter } from "./front-matter.ts";

/** An instruction pack that the model loads when it needs it. */
export interface Skill {
  readonly name: string;
  readonly description: string;
  /** Its file as it is now; undefined if it can't be used any more. */
  read(): Promise<string | undefined>;
  /** Holds what the instructions refer to; a skill that is a single file has none. */
  readonly folder?: string;
}

export interface ParsedSkill {
  readonly name: string;
  readonly description: string;
  readonly disabledInFile: boolean;
  readonly instructions: string;
  /** Why the skill can't be used. */
  readonly problem?: "unclosedFrontmatter" | "emptyFile" | "missingName" | "emptyInstructions";
}

export function parseSkillFile(text: string, fallbackName: string): ParsedSkill {
  const lines = text.replace(/^\ufeff/, "").split(/\r?\n/);
  const hasFields = lines[0]?.trimEnd() === "---";
  const end = hasFields ? lines.findIndex((line, index) => index > 0 && line.trimEnd() === "---") : -1;
  const { fields } = parseFrontMatter(lines.slice(1, Math.max(1, end)).join("\n"));
  const field = (key: string) => [fields.get(key) ?? ""].flat().join(" ");
  const skill = {
    name: (field("name") || fallbackName).trim(),
    description: field("description"),
    disabledInFile: field("disabled") === "true",
    instructions: lines
      .slice(end + 1)
      .join("\n")
      .trim(),
  };
  if (hasFields && end < 0) return { ...skill, problem: "unclosedFrontmatter" };
  if (skill.name === "") return { ...skill, name: fallbackName, problem: "missingName" };
  if (skill.instructions === "") return { ...skill, problem: hasFields ? "emptyInstructions" : "emptyFile" };
  return skill;
}

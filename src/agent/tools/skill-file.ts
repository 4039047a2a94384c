/** An instruction pack that the model loads when it needs it. */
export interface Skill {
  readonly name: string;
  readonly description: string;
  readonly filePath: string;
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

/** The front matter is read as lines of "key: value", not as YAML. */
export function parseSkillFile(text: string, fallbackName: string): ParsedSkill {
  const lines = text.replace(/^\ufeff/, "").split(/\r?\n/);
  const hasFields = lines[0]?.trimEnd() === "---";
  const end = hasFields ? lines.findIndex((line, index) => index > 0 && line.trimEnd() === "---") : -1;
  const fields = readFields(lines.slice(1, Math.max(1, end)));
  const skill = {
    name: (fields.get("name") || fallbackName).trim(),
    description: fields.get("description")?.trim() ?? "",
    disabledInFile: fields.get("disabled") === "true",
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

/**
 * Skills written for other agents often have "description: >" with the text in the indented lines below.
 * Without that text the model could not tell when to load them.
 */
function readFields(lines: readonly string[]): ReadonlyMap<string, string> {
  const fields = new Map<string, string>();
  let blockKey: string | undefined;
  for (const line of lines) {
    const [, key, rest = ""] = /^([\w-]+)\s*:(.*)$/.exec(line) ?? [];
    if (key) {
      const value = rest.trim();
      blockKey = /^[>|][+-]?$/.test(value) ? key : undefined;
      fields.set(key, blockKey ? "" : value.replace(/^(["'])(.*)\1$/, "$2"));
    } else if (blockKey && /^\s+\S/.test(line)) {
      fields.set(blockKey, `${fields.get(blockKey)} ${line.trim()}`);
    }
  }
  return fields;
}

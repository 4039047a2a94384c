import { readdir, readFile } from "node:fs/promises";
import { extname, join } from "node:path";

/** An instruction pack that the model loads when it needs it. */
export interface Skill {
  readonly name: string;
  readonly description: string;
  readonly filePath: string;
  /** Holds what the instructions refer to; a skill that is a single file has none. */
  readonly folder?: string;
}

/**
 * The skills of these folders whose names are allowed. A folder holds them as sub-folders with a "SKILL.md"
 * or as single Markdown files. Of two skills with one name, the one in the later folder counts.
 */
export async function findSkills(
  folders: readonly string[],
  allowedNames: readonly string[],
): Promise<readonly Skill[]> {
  const allowed = new Set(allowedNames.map((name) => name.toLowerCase()));
  const found = new Map<string, Skill>();
  for (const folder of folders) {
    const skills = await skillsIn(folder);
    // Written from the last to the first: within one folder the first counts.
    for (const skill of skills.toReversed()) found.set(skill.name.toLowerCase(), skill);
  }
  // Sorted, so that the model is told of them in the same words each time.
  const names = [...found.keys()].filter((name) => allowed.has(name)).sort();
  return names.flatMap((name) => found.get(name) ?? []);
}

async function skillsIn(folder: string): Promise<readonly Skill[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const visible = entries.filter((entry) => !entry.name.startsWith("."));
  const skills = await Promise.all(
    visible
      .sort((a, b) => a.name.localeCompare(b.name))
      .map((entry) => {
        const path = join(folder, entry.name);
        if (entry.isDirectory()) return readSkill(join(path, "SKILL.md"), entry.name, path);
        const extension = extname(entry.name);
        if (!entry.isFile() || extension.toLowerCase() !== ".md") return undefined;
        return readSkill(path, entry.name.slice(0, -extension.length));
      }),
  );
  return skills.filter((skill) => skill !== undefined);
}

async function readSkill(
  filePath: string,
  fallbackName: string,
  folder?: string,
): Promise<Skill | undefined> {
  const text = await readFile(filePath, "utf8").catch(() => "");
  const parsed = parseSkill(text, fallbackName);
  if (!parsed) return undefined;
  const { name, description } = parsed;
  return { name, description, filePath, ...(folder && { folder }) };
}

interface SkillText {
  readonly name: string;
  readonly description: string;
  readonly instructions: string;
}

/** Undefined when the file says nothing, or its front matter never ends. */
export function parseSkill(text: string, fallbackName: string): SkillText | undefined {
  const lines = text.replace(/^\ufeff/, "").split(/\r?\n/);
  const hasFields = lines[0]?.trimEnd() === "---";
  const end = hasFields ? lines.findIndex((line, index) => index > 0 && line.trimEnd() === "---") : -1;
  const instructions = lines
    .slice(end + 1)
    .join("\n")
    .trim();
  if ((hasFields && end < 0) || !instructions) return undefined;
  const fields = new Map<string, string>();
  for (const line of lines.slice(1, Math.max(1, end))) {
    const [, key, value = ""] = /^([\w-]+)\s*:(.*)$/.exec(line) ?? [];
    if (key) fields.set(key, value.trim().replace(/^(["'])(.*)\1$/, "$2"));
  }
  const name = (fields.get("name") || fallbackName).trim();
  return { name, description: fields.get("description")?.trim() ?? "", instructions };
}

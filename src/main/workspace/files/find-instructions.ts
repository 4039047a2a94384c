import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { InstructionFileInfo, InstructionFileName } from "../../../shared/projects/project.ts";

const fileNames: readonly InstructionFileName[] = ["AGENTS.md", "CLAUDE.md"];
const maxBytes = 512_000;
const maxLength = 6_000;

/** The instructions for agents that a project brings along, or nothing. */
export async function findInstructions(
  projectPath: string,
  wanted?: InstructionFileName,
): Promise<InstructionFileInfo | undefined> {
  const found = (
    await Promise.all(
      fileNames.map(async (name) => ({ name, text: await readInstructions(join(projectPath, name)) })),
    )
  ).filter(({ text }) => text !== "");
  const chosen = found.find(({ name }) => wanted === undefined || name === wanted);
  if (!chosen) return undefined;
  const { name, text } = chosen;
  const otherFiles = found.flatMap((other) => (other === chosen ? [] : other.name));
  return {
    projectPath,
    sourceFile: name,
    content: text.slice(0, maxLength),
    truncated: text.length > maxLength,
    totalChars: text.length,
    ...(otherFiles.length > 0 && { otherFiles }),
  };
}

/** Empty when there is nothing to use. */
async function readInstructions(path: string): Promise<string> {
  try {
    const status = await lstat(path);
    // A link could lead to any file of the person.
    if (!status.isFile() || status.size > maxBytes) return "";
    const text = (await readFile(path, "utf8")).replaceAll("\r\n", "\n").trim();
    return text.includes("\0") ? "" : text;
  } catch {
    return "";
  }
}

/*
 * Picks one of the instruction files at a project's top and returns its text, cut to a limit, with
 * the names of files that say something different. The candidates are read together, and one
 * without usable text becomes an empty string and drops out.
 */
import { join } from "node:path";
import {
  type InstructionFileInfo,
  type InstructionFileName,
  maxProjectInstructions,
} from "../../../shared/projects/project.ts";
import { readOwnText } from "./read-own-text.ts";

/**
 * The order is the precedence: without a wanted name, AGENTS.md wins if both have text.
 */
const fileNames: readonly InstructionFileName[] = ["AGENTS.md", "CLAUDE.md"];

/** Returns the project's own instructions for agents, if it has any. */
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
  // Often one is a link to the other.
  const otherFiles = found.filter((other) => other.text !== text).map((other) => other.name);
  // Both length checks count the normalised text, so trimmed blanks and removed carriage returns
  // don't make it truncated.
  return {
    projectPath,
    sourceFile: name,
    content: text.slice(0, maxProjectInstructions),
    truncated: text.length > maxProjectInstructions,
    totalChars: text.length,
    ...(otherFiles.length > 0 && { otherFiles }),
  };
}

/** Empty when there is nothing to use. */
async function readInstructions(path: string): Promise<string> {
  const text = (await readOwnText(path))?.replaceAll("\r\n", "\n").trim() ?? "";
  return text.includes("\0") ? "" : text;
}

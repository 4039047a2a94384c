import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";
import { defaultIgnorePatterns } from "../../../../shared/projects/ignore-patterns.ts";

/** In a project's root they list what the agent may not see. */
export const ignoreFileNames: readonly string[] = [".tavrinoignore", ".orvaneignore"];

const maxBytes = 128_000;

const known = new Map<string, { readonly mtimeMs: number; readonly lines: readonly string[] }>();

/** The configured patterns, then those of each root's ignore files. */
export async function ignorePatternsFor(
  configured: readonly string[] = defaultIgnorePatterns,
  ...roots: readonly string[]
): Promise<readonly string[]> {
  const files = [...new Set(roots)]
    .filter(Boolean)
    .flatMap((root) => ignoreFileNames.map((name) => join(root, name)));
  const lines = await Promise.all(files.map(readIgnoreFile));
  return [...configured, ...lines.flat()];
}

/** A link could lead anywhere, so only a file that lies there itself counts. */
async function readIgnoreFile(path: string): Promise<readonly string[]> {
  const status = await lstat(path).catch(() => undefined);
  if (!status?.isFile() || status.size > maxBytes) {
    known.delete(path);
    return [];
  }
  const read = known.get(path);
  if (read?.mtimeMs === status.mtimeMs) return read.lines;
  const text = await readFile(path, "utf8").catch(() => "");
  const lines = text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line !== "" && !line.startsWith("#"));
  known.set(path, { mtimeMs: status.mtimeMs, lines });
  return lines;
}

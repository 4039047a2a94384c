import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";
import { defaultIgnorePatterns, type IgnorePatterns } from "../../../../shared/projects/ignore-patterns.ts";
import { runGit } from "../../git/run-git.ts";

/** In a project's root they list what the agent may not see. */
export const ignoreFileNames: readonly string[] = [".tavrinoignore", ".orvaneignore"];

const maxBytes = 128_000;
const maxListBytes = 256_000;

const known = new Map<string, { readonly mtimeMs: number; readonly lines: readonly string[] }>();

/** The configured patterns, then those of each root's ignore files. */
export async function ignorePatternsFor(
  configured: readonly string[] = defaultIgnorePatterns,
  ...roots: readonly string[]
): Promise<IgnorePatterns> {
  const own = await Promise.all([...new Set(roots)].filter(Boolean).map(readIgnoreFiles));
  return [...configured, ...own.filter(({ lines }) => lines.length > 0)];
}

/** For a project on a server, where nobody has asked git which files it tracks. */
export const ignoreLinesIn = (text: string): IgnorePatterns[number] => ({
  lines: text.split(/\r?\n/),
  tracked: [],
});

async function readIgnoreFiles(root: string) {
  const lines = (await Promise.all(ignoreFileNames.map((name) => readIgnoreFile(join(root, name))))).flat();
  const showsFiles = lines.some((line) => line.startsWith("!"));
  return { lines, tracked: showsFiles ? await listTracked(root) : [] };
}

/** Lists more than what the default patterns hide, but hardly ever much. */
async function listTracked(root: string): Promise<readonly string[]> {
  const patterns = defaultIgnorePatterns.map((pattern) => `:(icase)*${pattern}*`);
  const { stdout } = await runGit(root, ["ls-files", "-z", "--", ...patterns], { maxBytes: maxListBytes });
  // The last one is empty, or cut.
  return stdout.toString().split("\0").slice(0, -1);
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

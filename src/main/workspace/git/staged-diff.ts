/*
 * Collects the staged changes below a folder as one text, a statistics table followed by the diff,
 * cut to a length that a model can be given. The staged names are read first, because the paths to
 * leave out of both later reads are picked from them.
 */
import { firstPart } from "../../../agent/tools/cut-text.ts";
import {
  compileIgnorePatterns,
  type IgnorePatterns,
  isIgnoredPath,
} from "../../../shared/projects/ignore-patterns.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { diffFormat } from "./parse-diff.ts";
import { type GitOptions, runGit } from "./run-git.ts";

/** What is staged, for a model to read: without the files that agents may not see. */
export async function stagedDiffForMessage(
  folder: string,
  ignorePatterns: IgnorePatterns,
  maxLength = 14_000,
): Promise<string> {
  const rules = compileIgnorePatterns(ignorePatterns);
  // Without rename detection a renamed file is listed under its old name too, so an ignored old
  // path is also excluded.
  const names = await readStaged(folder, ["--name-only", "-z", "--no-renames"]);
  if (names === "") return "";
  const excluded = names
    .split("\0")
    .filter((path) => isIgnoredPath(path, folder, rules))
    .map((path) => `:(exclude,literal)${path}`);
  // A character has up to four bytes. The rest would be thrown away.
  const limit = { maxBytes: 4 * maxLength };
  const [statistics, diff] = await Promise.all([
    readStaged(folder, ["--stat", "--no-color", "--no-ext-diff", "--", ".", ...excluded], limit),
    readStaged(folder, [...diffFormat, "--unified=2", "--", ".", ...excluded], limit),
  ]);
  // The statistics stand first, so a cut takes the end of the diff before it reaches them.
  const text = `${statistics.trim()}\n\n${diff.trim()}`.trim();
  return text.length > maxLength ? `${firstPart(text, maxLength)}\n${translate("core.git.truncated")}` : text;
}

async function readStaged(folder: string, args: readonly string[], options?: GitOptions): Promise<string> {
  return (await runGit(folder, ["diff", "--cached", "--relative", ...args], options)).stdout.toString();
}

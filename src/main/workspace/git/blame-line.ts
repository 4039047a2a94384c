/*
 * Asks git for the blame of a single line and reads the answer from its porcelain output. A line
 * outside 1 to 1,000,000, a failing git or an unexpected first line gives null.
 */
import type { BlameInfo } from "../../../shared/projects/git-status.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { findProjectEntry } from "./project-entry.ts";
import { runGit } from "./run-git.ts";

/** Returns the author of a line (counted from 1), or null if git doesn't know. */
export async function blameLine(folder: string, path: string, line: number): Promise<BlameInfo | null> {
  const entry = await findProjectEntry(folder, path);
  if (!Number.isInteger(line) || line < 1 || line > 1_000_000) return null;
  const options = ["--porcelain", "--encoding=UTF-8", `-L${line},${line}`];
  const { code, stdout } = await runGit(folder, ["blame", ...options, "--", entry.path]);
  return code === 0 ? parseBlame(stdout.toString()) : null;
}

function parseBlame(output: string): BlameInfo | null {
  const [commit] = /^[0-9a-f]{40,64}(?= \d+ \d+)/.exec(output) ?? [];
  if (!commit) return null;
  // Git gives an all-zero hash to a line that is not committed yet.
  if (/^0+$/.test(commit)) {
    return {
      commit,
      shortCommit: translate("core.git.blame.workingCopy"),
      uncommitted: true,
      author: translate("core.git.blame.uncommittedAuthor"),
      authorTime: null,
      summary: translate("core.git.blame.uncommittedSummary"),
    };
  }
  // The tab starts the line of source itself; cutting there keeps its text from being read as a
  // field.
  const [header = ""] = output.split("\n\t", 1);
  const field = (name: string) => new RegExp(`^${name} (.*)$`, "m").exec(header)?.[1]?.trim() ?? "";
  // Seconds become milliseconds; a missing time reads as 0 and so as null.
  return {
    commit,
    shortCommit: commit.slice(0, 7),
    uncommitted: false,
    author: field("author") || translate("core.git.blame.unknownAuthor"),
    authorTime: Number(field("author-time")) * 1000 || null,
    summary: field("summary"),
  };
}

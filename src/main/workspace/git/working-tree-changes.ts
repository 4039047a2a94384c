/*
 * Gathers the branch, the changed files with their line counts and one diff text from three git
 * reads that run side by side. The status decides which files are listed; the counts are only
 * looked up by path.
 */
import type { ChangeSummary } from "../../../shared/projects/changes.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { diffFormat, diffSettings } from "./parse-diff.ts";
import { readStatus } from "./read-status.ts";
import { readChanges } from "./repository-status.ts";
import { runGit } from "./run-git.ts";

const maxDiffLength = 200_000;
const limits = { maxBytes: 8 * 1024 * 1024, settings: diffSettings };

/** Compares the folder with the last commit. Returns undefined outside a repository. */
export async function workingTreeChanges(folder: string): Promise<ChangeSummary | undefined> {
  const [status, counted, diff] = await Promise.all([
    readStatus(folder, "all"),
    runGit(folder, ["diff-index", "--raw", "--numstat", "-z", "--relative", "--no-renames", "HEAD"], limits),
    // Before the first commit there is nothing to compare with.
    runGit(folder, ["diff-index", ...diffFormat, "--relative", "HEAD"], limits),
  ]);
  if (!status) return undefined;
  // Untracked files are missing here, as git compares only tracked ones with the commit, so they
  // end up with 0 additions and 0 deletions.
  const counts = new Map(readChanges(counted.stdout.toString()).map((change) => [change.path, change]));
  const text = diff.stdout.toString();
  // The first letter that isn't a dot becomes the status: ".M" gives "M", "AM" gives "A".
  return {
    isGitRepo: true,
    branch: status.branch,
    files: status.entries.map(({ path, code }) => ({
      path,
      status: code === "??" ? "A" : (code.replaceAll(".", "")[0] ?? "M"),
      additions: counts.get(path)?.additions ?? 0,
      deletions: counts.get(path)?.deletions ?? 0,
    })),
    diff:
      text.length > maxDiffLength
        ? `${text.slice(0, maxDiffLength)}\n${translate("core.codeReview.diffTruncated")}`
        : text,
  };
}

import type { FileChange } from "../../../shared/projects/changes.ts";
import type { GitStatus } from "../../../shared/projects/git-status.ts";
import { isNestedRepository, readStatus, relativeNames } from "./read-status.ts";
import { findPrefix, runGit } from "./run-git.ts";

/**
 * For each branch: whether it is checked out, its name and its last commit. One call, because each process
 * costs time.
 */
const branchFormat = "%(HEAD)%00%(refname:lstrip=2)%00%(objectname:short) %(subject)";

/** Returns undefined outside a repository. */
export async function repositoryStatus(folder: string): Promise<GitStatus | undefined> {
  const read = async (...args: readonly string[]) => {
    const { code, stdout } = await runGit(folder, args);
    return code === 0 ? stdout.toString() : "";
  };
  // The filter leaves out files in conflict, which git can't commit.
  const stagedOptions =
    "--cached --raw --numstat -z --no-renames --no-relative --no-ext-diff --diff-filter=u";
  const readStaged = () => read("diff", ...stagedOptions.split(" "));
  const [status, prefix, toRelative, branchList, remotes] = await Promise.all([
    readStatus(folder, "all"),
    findPrefix(folder),
    relativeNames(folder),
    read("for-each-ref", `--format=${branchFormat}`, "refs/heads"),
    read("remote"),
  ]);
  if (!status) return undefined;
  const { branch, upstream, ahead, behind, entries } = status;
  // The status of a folder further down doesn't tell what is staged outside of it.
  const isStaged = prefix !== "" || entries.some(({ code }) => code !== "??" && code[0] !== ".");
  const branches = lines(branchList).map((line) => line.split("\0"));
  const [, , latest = "\uFFFD"] = branches.find(([mark]) => mark === "*") ?? [];
  const [staged, lastCommit] = await Promise.all([
    isStaged ? readStaged() : "",
    // Without a branch, or with a subject in another encoding, it is read from the log.
    latest.includes("\uFFFD")
      ? read("log", "--max-count=1", "--no-show-signature", "--format=%h %s")
      : latest,
  ]);
  return {
    isGitRepo: true,
    branch,
    branches: branches.map(([, name = ""]) => name),
    // The next commit takes all of them, also those that lie outside of the folder.
    staged: readChanges(staged).map((change) => ({ ...change, path: toRelative(change.path) })),
    unstagedCount: entries.filter(({ code, path }) => code[1] !== "." && !isNestedRepository(path)).length,
    ahead,
    behind,
    hasUpstream: upstream !== null,
    upstream,
    remotes: lines(remotes),
    lastCommit: lastCommit.trim() || null,
  };
}

const lines = (text: string): readonly string[] => text.split("\n").filter(Boolean);

/** Reads "--raw --numstat -z": the state of each file, then the counts of each file. */
export function readChanges(output: string): readonly FileChange[] {
  const fields = output.split("\0").filter(Boolean);
  const states = new Map<string, string>();
  let at = 0;
  for (; fields[at]?.startsWith(":"); at += 2) states.set(fields[at + 1] ?? "", fields[at]?.at(-1) ?? "");
  return fields.slice(at).map((field) => {
    const [additions, deletions, ...path] = field.split("\t");
    const name = path.join("\t");
    // A binary file has "-" for its counts.
    return {
      path: name,
      status: states.get(name) ?? "M",
      additions: Number(additions) || 0,
      deletions: Number(deletions) || 0,
    };
  });
}

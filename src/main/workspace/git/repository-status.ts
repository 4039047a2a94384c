import type { FileChange } from "../../../shared/projects/changes.ts";
import type { GitStatus } from "../../../shared/projects/git-status.ts";
import { readStatus, relativeNames } from "./read-status.ts";
import { runGit } from "./run-git.ts";

/** Nothing when the folder is in no repository. */
export async function repositoryStatus(folder: string): Promise<GitStatus | undefined> {
  const read = async (...args: readonly string[]) => {
    const { code, stdout } = await runGit(folder, args);
    return code === 0 ? stdout.toString() : "";
  };
  const [status, staged, toRelative, branches, remotes, lastCommit] = await Promise.all([
    readStatus(folder, "normal"),
    read("diff", "--cached", "--raw", "--numstat", "-z", "--no-renames", "--no-relative", "--no-ext-diff"),
    relativeNames(folder),
    read("for-each-ref", "--format=%(refname:lstrip=2)", "refs/heads"),
    read("remote"),
    read("log", "--max-count=1", "--no-show-signature", "--format=%h %s"),
  ]);
  if (!status) return undefined;
  const { branch, upstream, ahead, behind, entries } = status;
  return {
    isGitRepo: true,
    branch,
    branches: lines(branches),
    // The next commit takes all of them, also those that lie outside of the folder.
    staged: readChanges(staged).map((change) => ({ ...change, path: toRelative(change.path) })),
    unstagedCount: entries.filter(({ code }) => code[1] !== ".").length,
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

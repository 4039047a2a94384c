import { posix } from "node:path";
import { findPrefix, hasFailed, runGit } from "./run-git.ts";

interface BranchStatus {
  /** Null when no branch is checked out. */
  readonly branch: string | null;
  readonly hasCommits: boolean;
  /** The branch's upstream if it exists, such as "origin/main". */
  readonly upstream: string | null;
  readonly ahead: number;
  readonly behind: number;
}

interface StatusEntry {
  /** Relative to the folder. */
  readonly path: string;
  /**
   * The status in the index and then in the working tree: git's letters, "." for unchanged, "??" for
   * untracked.
   */
  readonly code: string;
}

export interface FolderStatus extends BranchStatus {
  readonly entries: readonly StatusEntry[];
}

/** Among untracked files, git lists another repository as a folder. */
export const isNestedRepository = (path: string): boolean => path.endsWith("/");

/** Returns undefined outside a repository. `newFiles` says whether untracked files count. */
export async function readStatus(folder: string, newFiles: "no" | "all"): Promise<FolderStatus | undefined> {
  const args = ["--porcelain=v2", "--branch", "--ahead-behind", "--no-renames", "--ignore-submodules=dirty"];
  const [result, toRelative] = await Promise.all([
    runGit(folder, ["status", ...args, `--untracked-files=${newFiles}`, "-z", "--", "."]),
    relativeNames(folder),
  ]);
  if (hasFailed(result)) return undefined;
  const lines = result.stdout.toString().split("\0").filter(Boolean);
  const header = (name: string) => {
    const start = `# branch.${name} `;
    return lines.find((line) => line.startsWith(start))?.slice(start.length);
  };
  const [ahead, behind] = header("ab")?.split(" ") ?? [];
  const branch = header("head") ?? "(detached)";
  return {
    branch: branch === "(detached)" ? null : branch,
    hasCommits: header("oid") !== "(initial)",
    // Without a comparison, the configured upstream is gone or was never there.
    upstream: ahead === undefined ? null : (header("upstream") ?? null),
    ahead: Math.abs(Number(ahead ?? 0)),
    behind: Math.abs(Number(behind ?? 0)),
    entries: lines.flatMap((line) => {
      const entry = readEntry(line);
      return entry ? [{ ...entry, path: toRelative(entry.path) }] : [];
    }),
  };
}

/** The number of fields before the name: for a changed file, a conflict and an untracked file. */
const fieldsBefore: Readonly<Record<string, number>> = { "1": 8, u: 10, "?": 1 };

function readEntry(line: string): StatusEntry | undefined {
  const fields = line.split(" ");
  const [kind = "", code = ""] = fields;
  const count = fieldsBefore[kind];
  return count === undefined
    ? undefined
    : { code: kind === "?" ? "??" : code, path: fields.slice(count).join(" ") };
}

/** Git names files from the top of the repository. The project can be a folder further down. */
export async function relativeNames(folder: string): Promise<(path: string) => string> {
  const prefix = await findPrefix(folder);
  if (prefix === "") return (path) => path;
  return (path) => posix.relative(`/${prefix}`, `/${path}`) + (isNestedRepository(path) ? "/" : "");
}

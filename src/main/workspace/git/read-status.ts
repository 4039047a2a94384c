import { posix } from "node:path";
import { findPrefix, runGit } from "./run-git.ts";

export interface BranchStatus {
  /** Null when no branch is checked out. */
  readonly branch: string | null;
  readonly hasCommits: boolean;
  /** The branch has one that exists, such as "origin/main". */
  readonly upstream: string | null;
  readonly ahead: number;
  readonly behind: number;
}

export interface StatusEntry {
  /** From the folder. */
  readonly path: string;
  /** What happened to it in the index and then in the folder: git's letters, a point for nothing, "??" for new. */
  readonly code: string;
}

export interface FolderStatus extends BranchStatus {
  readonly entries: readonly StatusEntry[];
}

/** Nothing when the folder is in no repository. `newFiles`: how far git looks for them. */
export async function readStatus(
  folder: string,
  newFiles: "no" | "normal" | "all",
): Promise<FolderStatus | undefined> {
  const args = ["--porcelain=v2", "--branch", "--ahead-behind", "--no-renames", "--ignore-submodules=dirty"];
  const [{ code, isCut, stdout }, toRelative] = await Promise.all([
    runGit(folder, ["status", ...args, `--untracked-files=${newFiles}`, "-z", "--", "."]),
    relativeNames(folder),
  ]);
  if (code !== 0 || isCut) return undefined;
  const lines = stdout.toString().split("\0").filter(Boolean);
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

/** How many fields stand before a name: of a changed file, a conflict and a new file. */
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
  return prefix === "" ? (path) => path : (path) => posix.relative(`/${prefix}`, `/${path}`);
}

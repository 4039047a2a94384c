import { lstat, readFile, readlink } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import type { DiffHunk, FileChange, ReviewDiff, ReviewFile } from "../../../shared/projects/changes.ts";
import { sideBySide } from "../../../shared/side-by-side.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { decodeText, diffFormat, diffSettings, parseDiff } from "./parse-diff.ts";
import { isNestedRepository } from "./read-status.ts";
import { readChanges } from "./repository-status.ts";
import { hasCommits, isWorkTree, requireOutput, runGit, runGitChecked } from "./run-git.ts";

const maxDiffBytes = 1024 * 1024;
const maxDiffLines = 15_000;
const maxNewFiles = 300;
const maxNewBytes = 512 * 1024;
const maxNewLines = 400;

/**
 * Returns the folder's unstaged changes for the person to accept or reject; undefined outside a repository.
 */
export async function loadReview(folder: string): Promise<ReviewDiff | undefined> {
  if (!(await isWorkTree(folder))) return undefined;
  const [hasCommit, changed, untracked] = await Promise.all([
    hasCommits(folder),
    readChanged(folder),
    listUntracked(folder),
  ]);
  const newFiles = untracked.filter((path) => !isNestedRepository(path));
  const added = await sideBySide(newFiles.slice(0, maxNewFiles), (path) => readNewFile(folder, path));
  const files = [...changed, ...added.filter((file) => file !== undefined)];
  return {
    isGitRepo: true,
    hasCommits: hasCommit,
    files,
    fileCount: files.length + newFiles.length - added.length,
  };
}

/**
 * If the diff is too large to read, the hunks of the largest files are left out, and those files are accepted
 * or rejected whole: a new lock file must not hide the other changes. The same goes for a conflict in which
 * the file is like the own side's, so that there is nothing to show.
 */
async function readChanged(folder: string): Promise<readonly ReviewFile[]> {
  const first = await readDiff(folder);
  if (!first.isCut && !first.hasConflict) return first.files;
  const list = ["--raw", "--numstat", "-z", "--relative", "--ignore-submodules=dirty"];
  const output = await runGitChecked(folder, ["diff-files", "--ours", ...list], { settings: diffSettings });
  const all = new Map(readChanges(output.toString()).map((change) => [change.path, change]));
  const { files } = first.isCut ? await readSmall(folder, [...all.values()]) : first;
  const shown = new Map(files.map((file) => [file.path, file]));
  return Array.from(all.values(), (change) => shown.get(change.path) ?? toWholeFile(change));
}

interface ChangedFiles {
  /** Those whose changes are there in full. */
  readonly files: readonly ReviewFile[];
  readonly isCut: boolean;
  readonly hasConflict: boolean;
}

async function readSmall(folder: string, changes: readonly FileChange[]): Promise<ChangedFiles> {
  const large = await findLarge(folder, changes);
  return readDiff(folder, ".", ...large.map((path) => `:(exclude,literal)${path}`));
}

async function readDiff(folder: string, ...paths: readonly string[]): Promise<ChangedFiles> {
  const args = ["diff-files", "--ours", ...diffFormat, "--relative", "--", ...paths];
  const result = await runGit(folder, args, { maxBytes: maxDiffBytes, settings: diffSettings });
  const { isCut } = result;
  const files = parseDiff(isCut ? result.stdout : requireOutput(result, args)).map((file) => ({
    ...file,
    hunks: file.hunks.map(({ index, header, lines }) => ({ index, header, lines })),
  }));
  const hasConflict = result.stdout.includes("* Unmerged path ");
  return { files: isCut ? files.slice(0, -1) : files, isCut, hasConflict };
}

/** Chooses the files to leave out, so that the rest fit into one review. */
async function findLarge(folder: string, changes: readonly FileChange[]): Promise<readonly string[]> {
  const sized = await sideBySide(changes, async ({ path, additions, deletions }) => {
    const status = await lstat(join(folder, path)).catch(() => undefined);
    const isLong = (status?.size ?? 0) > maxNewBytes;
    return { path, lines: isLong ? maxDiffLines : additions + deletions };
  });
  let lines = 0;
  return sized
    .toSorted((one, other) => one.lines - other.lines)
    .filter((file) => {
      lines += file.lines;
      return lines >= maxDiffLines;
    })
    .map(({ path }) => path);
}

function toWholeFile({ status, ...file }: FileChange): ReviewFile {
  return { ...file, status: status === "A" || status === "D" ? status : "M", hunks: [], binary: false };
}

/**
 * Lists files that git neither tracks nor ignores. A nested repository appears as a folder with a trailing
 * "/".
 */
export async function listUntracked(folder: string, ...paths: readonly string[]): Promise<readonly string[]> {
  const args = ["--literal-pathspecs", "ls-files", "--others", "--exclude-standard", "-z", "--", ...paths];
  return (await runGitChecked(folder, args)).toString().split("\0").filter(Boolean);
}

/** An untracked file as git would show it; undefined if it is gone or not a file. */
export async function readNewFile(folder: string, path: string): Promise<ReviewFile | undefined> {
  const bytes = await readEntry(join(folder, path));
  if (!bytes) return undefined;
  const file = { path, status: "A", additions: 0, deletions: 0, hunks: [], binary: false } as const;
  if (bytes === "too large" || bytes.subarray(0, 8000).includes(0)) return { ...file, binary: true };
  if (bytes.length === 0) return file;
  const { count, shownBytes } = measureLines(bytes);
  const text = decodeText(bytes.toString("latin1", 0, shownBytes));
  const shown = text.split("\n").map((line) => `+${line}`);
  const rest = count - shown.length;
  const more = rest > 0 ? [`+${translate("core.git.moreLines", { count: rest })}`] : [];
  const hunk: DiffHunk = { index: 0, header: `@@ -0,0 +1,${count} @@`, lines: [...shown, ...more] };
  return { ...file, additions: count, hunks: [hunk] };
}

/** Most lines of a long file are only counted. */
function measureLines(bytes: Buffer): { readonly count: number; readonly shownBytes: number } {
  const end = bytes.at(-1) === 10 ? bytes.length - 1 : bytes.length;
  let count = 1;
  let shownBytes = end;
  for (let at = bytes.indexOf(10); at !== -1 && at < end; at = bytes.indexOf(10, at + 1)) {
    if (count === maxNewLines) shownBytes = at;
    count++;
  }
  return { count, shownBytes };
}

async function readEntry(path: string): Promise<Buffer | "too large" | undefined> {
  try {
    const status = await lstat(path);
    // Git stores a link's target path, not the content behind it.
    if (status.isSymbolicLink()) return await readlink(path, "buffer");
    if (!status.isFile()) return undefined;
    return status.size > maxNewBytes ? "too large" : await readFile(path);
  } catch (error) {
    // It may vanish at any moment: an agent or a build is at work.
    if (["ENOENT", "ENOTDIR"].includes(errorCode(error) ?? "")) return undefined;
    throw error;
  }
}

import { randomUUID } from "node:crypto";
import { copyFile, lstat, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { DiffHunk } from "../../../shared/projects/changes.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { addAll } from "./add-all.ts";
import { foldersAbove, toInput, toName } from "./file-names.ts";
import { listUntracked, readNewFile } from "./load-review.ts";
import { makePlace, nothingHeld, removeEmptyFolders } from "./make-place.ts";
import { decodeText, diffFormat, diffSettings, type HunkDiff, parseDiff } from "./parse-diff.ts";
import { preservingPermissions } from "./preserve-permissions.ts";
import { findProjectEntry, type ProjectEntry } from "./project-entry.ts";
import { runGitChecked } from "./run-git.ts";
import { findUnresolved } from "./unresolved-conflicts.ts";

export interface Verdict {
  readonly action: "accept" | "reject";
  /** Receives everything that rejecting removes or replaces. */
  readonly trash: (path: string) => Promise<void>;
}

export interface HunkVerdict extends Verdict {
  readonly path: string;
  /** The whole file, or a change as the person was shown it. */
  readonly hunk: "all" | ShownHunk;
}

export type ShownHunk = Pick<DiffHunk, "header" | "lines">;

/** Stages or reverts a change, if it is still what the person saw. */
export async function stageOrRevertHunk(folder: string, verdict: HunkVerdict): Promise<void> {
  const { hunk, action, trash } = verdict;
  const entry = await findProjectEntry(folder, verdict.path);
  const { path } = entry;
  const isNew = (await listUntracked(folder, path)).includes(path);
  const shown = hunk === "all" ? undefined : await findHunk(folder, path, isNew, hunk);

  if (isNew && action === "reject") await discard(folder, entry, trash);
  else if (shown?.patch && action === "accept") await stagePatch(folder, path, shown.patch);
  else if (shown?.patch) await revertHunk(folder, entry, shown.patch, trash);
  else if (action === "accept") await accept(folder, [path]);
  else await revert(folder, path, trash);
}

/**
 * Stages or reverts everything in the folder. Given the paths that a review listed, other untracked files are
 * left alone.
 */
export async function stageOrRevertAll(
  folder: string,
  { action, trash }: Verdict,
  shownPaths?: readonly string[],
): Promise<void> {
  const untracked = await listUntracked(folder);
  const listed = new Set(shownPaths ?? untracked);
  if (action === "accept") {
    await accept(folder, untracked.every((path) => listed.has(path)) ? ["."] : [...listed]);
    return;
  }
  // Another repository in the folder isn't part of any review.
  const shown = new Set(untracked.filter((path) => listed.has(path) && !path.endsWith("/")));
  await revert(folder, ".", trash);
  // Ignore files are reverted first: a file that only their change had un-ignored is not new, and stays.
  for (const isWanted of [(path: string) => basename(path) === ".gitignore", () => true]) {
    const newFiles = (await listUntracked(folder)).filter((path) => shown.has(path) && isWanted(path));
    for (const path of newFiles) await discard(folder, await findProjectEntry(folder, path), trash);
  }
}

async function accept(folder: string, paths: readonly string[]): Promise<void> {
  if (paths.length === 0) return;
  const unresolved = await findUnresolved(folder);
  const files = paths.includes(".") ? unresolved : unresolved.filter((path) => paths.includes(path));
  if (files.length > 0)
    throw new Error(translate("core.git.errors.acceptInConflict", { file: files.join(", ") }));
  await addAll(folder, ["--pathspec-from-file=-", "--pathspec-file-nul"], {
    input: toInput(paths.map(toName)),
    // Paths are not patterns: "a*.txt" is one file.
    env: { GIT_LITERAL_PATHSPECS: "1" },
  });
}

/** As when git deletes a file, the folders that it leaves empty go with it. */
async function discard(
  folder: string,
  { path, absolutePath }: ProjectEntry,
  trash: Verdict["trash"],
): Promise<void> {
  await trash(absolutePath);
  await removeEmptyFolders(folder, foldersAbove(toName(path)));
}

/** Paths are not patterns: "a*.txt" is one file. */
const literally = ["--literal-pathspecs"];

async function findHunk(
  folder: string,
  path: string,
  isNew: boolean,
  shown: ShownHunk,
): Promise<DiffHunk & Pick<HunkDiff, "patch">> {
  const diff = [...literally, "diff-files", "--ours", ...diffFormat, "--", path];
  const files = isNew
    ? [await readNewFile(folder, path)]
    : parseDiff(await runGitChecked(folder, diff, { settings: diffSettings }));
  const same = files.flatMap((file) => file?.hunks ?? []).filter((hunk) => isSameChange(hunk, shown));
  const [hunk] = same;
  if (!hunk || same.length > 1) throw new Error(translate("core.git.errors.hunkGone"));
  return hunk;
}

/**
 * When another change of the file is settled, the lines below move: on the side of the index if it was
 * accepted, in the folder if it was rejected. On the other side this change stays in its place.
 */
function isSameChange(one: ShownHunk, other: ShownHunk): boolean {
  const [[oldStart, newStart], [otherOldStart, otherNewStart]] = [startsOf(one), startsOf(other)];
  const isInPlace = oldStart === otherOldStart || newStart === otherNewStart;
  return isInPlace && isDeepStrictEqual(one.lines, other.lines);
}

/** From "@@ -OLD,COUNT +NEW,COUNT @@ the function around it". */
const startsOf = ({ header }: ShownHunk) => /^@@ -(\d+)\S* \+(\d+)/.exec(header)?.slice(1) ?? [];

async function stagePatch(folder: string, path: string, patch: string): Promise<void> {
  try {
    await applyPatch(folder, patch, "--cached");
  } catch (error) {
    // Until a conflict is resolved, the index has no single version that a part could be added to.
    const unmerged = await runGitChecked(folder, [...literally, "ls-files", "--unmerged", "--", path]);
    if (unmerged.length === 0) throw error;
    throw new Error(translate("core.git.errors.acceptInConflict", { file: path }));
  }
}

async function revertHunk(
  folder: string,
  { path, absolutePath }: ProjectEntry,
  patch: string,
  trash: Verdict["trash"],
): Promise<void> {
  await applyPatch(folder, patch, "--reverse", "--check");
  await preservingPermissions(folder, [toName(path)], async () => {
    await trashCopy(absolutePath, trash);
    await applyPatch(folder, patch, "--reverse");
  });
}

/** The trash remembers where a file came from, so the file itself goes there and a copy takes its place. */
async function trashCopy(path: string, trash: Verdict["trash"]): Promise<void> {
  if (!(await lstat(path).catch(() => undefined))?.isFile()) return;
  const copy = join(dirname(path), `.${randomUUID()}.tmp`);
  try {
    await copyFile(path, copy);
    await trash(path);
    await rename(copy, path);
  } finally {
    await rm(copy, { force: true });
  }
}

async function applyPatch(folder: string, patch: string, ...options: readonly string[]): Promise<void> {
  await runGitChecked(folder, ["apply", ...options, "--whitespace=nowarn", "-"], {
    input: Buffer.from(patch, "latin1"),
    settings: { "apply.ignoreWhitespace": "no" },
  });
}

/** Restores the staged content. */
async function revert(folder: string, path: string, trash: Verdict["trash"]): Promise<void> {
  const list = ["diff-files", "--raw", "--no-abbrev", "-z", "--relative", "--ignore-submodules=dirty"];
  const changes = await runGitChecked(folder, [...literally, ...list, "--", path]);
  // Names go back to git as they came, whatever their encoding is.
  const fields = changes.toString("latin1").split("\0");
  const unmerged = fields.filter((_, at) => at % 2 === 1 && fields[at - 1]?.endsWith(" U")).map(decodeText);
  if (unmerged.length > 0)
    throw new Error(translate("core.git.errors.revertInConflict", { files: unmerged.join(", ") }));
  const files: string[] = [];
  for (let at = 0; at + 1 < fields.length; at += 2) {
    const [mode, , commit = "", , kind] = fields[at]?.split(" ") ?? [];
    const name = fields[at + 1] ?? "";
    // Git leaves a submodule where it is.
    if (mode === ":160000" && kind === "M") {
      await runGitChecked(join(folder, decodeText(name)), ["checkout", "-q", commit]);
    } else if (kind === "A") {
      // Added with "git add -N": its content exists nowhere else.
      const entry = await findProjectEntry(folder, decodeText(name));
      await discard(folder, entry, trash);
      await runGitChecked(folder, [...literally, "rm", "--cached", "--quiet", "--", entry.path]);
    } else files.push(name);
  }
  if (files.length === 0) return;
  const checkout = ["checkout", "--pathspec-from-file=-", "--pathspec-file-nul"];
  await preservingPermissions(folder, files, async () => {
    for (const name of files) await makePlace(folder, name, nothingHeld, trash);
    await runGitChecked(folder, [...literally, ...checkout], { input: toInput(files) });
  });
}

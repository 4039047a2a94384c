import { lstat, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { translate } from "../../../shared/texts/translate.ts";
import { lastLines } from "../program-messages.ts";
import { addAll } from "./add-all.ts";
import { changedSinceCommonState, findCommonBase, recordCommonState } from "./common-state.ts";
import { toName } from "./file-names.ts";
import { listUntracked } from "./load-review.ts";
import { preservingPermissions } from "./preserve-permissions.ts";
import { readStatus } from "./read-status.ts";
import { findGitProblem, findTopFolder, hasCommits, isWorkTree, runGit, runGitChecked } from "./run-git.ts";

/** Creates a worktree of the project on a new branch, and returns the commit from which it starts. */
export async function createWorktree(project: string, folder: string, branch: string): Promise<string> {
  if (!(await isWorkTree(project))) {
    throw new Error((await findGitProblem()) ?? translate("core.git.errors.worktreeNeedsRepo"));
  }
  if (!(await hasCommits(project))) throw new Error(translate("core.git.errors.worktreeNeedsCommit"));
  const base = (await runGitChecked(project, ["rev-parse", "HEAD"])).toString().trim();
  await runGitChecked(project, ["worktree", "add", "-b", branch, folder, base]);
  return base;
}

/** Forgets the worktrees whose folders are gone. */
export async function pruneWorktrees(project: string): Promise<void> {
  await runGit(project, ["worktree", "prune"]);
}

/** For a project whose folder was moved: its worktrees still look for the repository at the old place. */
export async function reconnectWorktrees(project: string, folders: readonly string[]): Promise<void> {
  if (folders.length > 0) await runGit(project, ["worktree", "repair", ...folders]);
}

/** Everything that differs from the commit, committed or not. */
export async function changedPathsSince(folder: string, base: string): Promise<readonly string[]> {
  // Unlike "diff-index" this looks into files whose time has changed.
  const args = ["diff", ...namesOnly, "--relative", "--no-ext-diff", "--no-textconv", base, "--"];
  const changed = await runGitChecked(folder, args, { settings: { "diff.autoRefreshIndex": "true" } });
  return [...new Set([...toNames(changed), ...(await listUntracked(folder))])];
}

/** The worktree is unchanged since it was created. */
export class NothingToApplyError extends Error {}

/**
 * Applies the changes that a worktree has made since the commit `base` to the project, uncommitted and
 * unstaged, all or none. Returns how many files changed.
 */
export async function applyWorktreeChanges(project: string, worktree: string, base: string): Promise<number> {
  // In a subfolder, git would silently skip what lies outside it.
  const [target, source] = await Promise.all([findTopFolder(project), findTopFolder(worktree)]);
  const repositories = await findNewRepositories(source, base);
  const paths = ["--", ".", ...repositories.map((path) => `:(exclude,literal)${path}`)];
  await addAll(source, paths);
  const changedFrom = async (tree: string) =>
    toNames(await runGitChecked(source, ["diff-index", "--cached", ...namesOnly, tree, ...paths]));
  const differing = await changedFrom(base);
  const { tree, untouched } = await findCommonBase(target, source, base, [
    ...new Set([...differing, ...(await changedSinceCommonState(source))]),
  ]);
  const files = await changedFrom(tree);
  if (files.length === 0) throw new NothingToApplyError(translate("core.git.errors.worktreeNothingToApply"));
  await requireClean(
    target,
    files.filter((file) => !untouched.has(file)),
  );

  const folder = await mkdtemp(join(tmpdir(), "tavrino-patch-"));
  try {
    const patch = join(folder, "patch");
    const format = ["--patch", "--binary", "--no-renames", "--no-ext-diff", "--no-textconv"];
    format.push("--src-prefix=a/", "--dst-prefix=b/");
    await runGitChecked(source, ["diff-index", "--cached", ...format, `--output=${patch}`, tree, ...paths]);
    await preservingPermissions(target, files.map(toName), () => applyPatchFile(target, patch, files));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
  await recordCommonState(source, paths);
  return files.length;
}

/**
 * Repositories that were made inside the worktree, such as by cloning, as far as git doesn't ignore them. A
 * patch would hold only the names of their commits.
 */
export async function findNewRepositories(worktree: string, base: string): Promise<readonly string[]> {
  const added = ["diff-index", "--cached", "--raw", "-z", "--no-renames", "--diff-filter=A", base];
  // Each entry is a line about its state, and then its name.
  const fields = toNames(await runGitChecked(worktree, added));
  const linked = fields.filter((_, index) => fields[index - 1]?.startsWith(":000000 160000 "));
  const untracked = (await listUntracked(worktree)).filter((path) => path.endsWith("/"));
  const found = [...linked, ...untracked.map((path) => path.slice(0, -1))];
  // A submodule has a file there, and can be fetched again.
  const areOwn = await Promise.all(
    found.map((path) =>
      lstat(join(worktree, path, ".git")).then(
        (status) => status.isDirectory(),
        () => false,
      ),
    ),
  );
  return found.filter((_, index) => areOwn[index]);
}

const namesOnly = ["--name-only", "--no-renames", "--ignore-submodules=dirty", "-z"];

const toNames = (output: Buffer) => output.toString().split("\0").filter(Boolean);

async function requireClean(folder: string, files: readonly string[]): Promise<void> {
  const touched = new Set(files);
  const changed = (await readStatus(folder, "all"))?.entries.filter(({ path }) => touched.has(path)) ?? [];
  if (changed.length > 0) throw filesInTheWay(changed.map(({ path }) => path));
}

/** For files of the project that applying a worktree would overwrite. */
export const filesInTheWay = (paths: readonly string[]): Error =>
  new Error(translate("core.git.errors.worktreeApplyDirty", { files: summarizeFileList(paths) }));

/** Git writes nothing if any part doesn't fit. In that case a three-way merge is tried. */
async function applyPatchFile(folder: string, patch: string, files: readonly string[]): Promise<void> {
  const apply = (...options: readonly string[]) =>
    runGit(folder, ["apply", ...options, "--whitespace=nowarn", patch], {
      settings: { "apply.ignoreWhitespace": "no" },
    });
  if ((await apply()).code === 0) return;

  // Merging trusts the index, which may not have seen yet that files are unchanged.
  await runGit(folder, ["update-index", "-q", "--refresh"]);
  const check = await apply("--3way", "--check");
  const output = `${check.stdout}\n${check.stderr}`;
  const conflicts = findNames(output, /^Applied patch to '(.*)' with conflicts/gm);
  if (check.code !== 0 || conflicts.length > 0) {
    const failed = findNames(output, /^error: patch failed: (.*):\d+$/gm);
    const names = [conflicts, failed, files].find((list) => list.length > 0) ?? [];
    throw new Error(translate("core.git.errors.worktreeApplyConflict", { files: summarizeFileList(names) }));
  }
  const merged = await apply("--3way");
  if (merged.code !== 0) {
    const detail = lastLines(merged.stderr);
    throw new Error(translate("core.git.errors.worktreeApplyFailed", { detail }));
  }
  // Merging stages its result.
  const reset = ["--literal-pathspecs", "reset", "--quiet", "--pathspec-from-file=-", "--pathspec-file-nul"];
  await runGitChecked(folder, reset, { input: files.join("\0") });
}

const findNames = (output: string, pattern: RegExp): readonly string[] => [
  ...new Set(Array.from(output.matchAll(pattern), ([, name = ""]) => name)),
];

function summarizeFileList(names: readonly string[]): string {
  const rest = names.length - 5;
  return names.slice(0, 5).join(", ") + (rest > 0 ? ` (+${rest})` : "");
}

import { randomUUID } from "node:crypto";
import { lstat, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { addAll } from "./add-all.ts";
import { type GitOptions, runGit, runGitChecked } from "./run-git.ts";

/** A per-worktree ref, which is deleted with the worktree. */
const ref = "refs/worktree/common";

/**
 * Records that the project now has the worktree's present content, or what lies at these paths, so that only
 * later changes count as new.
 */
export async function recordCommonState(worktree: string, paths: readonly string[] = []): Promise<void> {
  await withOwnIndex(async (options) => {
    await runGitChecked(worktree, ["read-tree", "HEAD"], options);
    await addAll(worktree, paths, options);
    const tree = (await runGitChecked(worktree, ["write-tree"], options)).toString().trim();
    await runGitChecked(worktree, ["update-ref", ref, tree]);
  });
}

/** Files in the worktree's index that differ from the common state, such as a carried change that was taken back. */
export async function changedSinceCommonState(worktree: string): Promise<readonly string[]> {
  const { code, stdout } = await runGit(worktree, [
    "diff-index",
    "--cached",
    "--name-only",
    "--no-renames",
    "-z",
    ref,
    "--",
  ]);
  return code === 0 ? stdout.toString().split("\0").filter(Boolean) : [];
}

export interface CommonBase {
  readonly tree: string;
  /** The project has not touched these files since both had the same state, committed or not. */
  readonly untouched: ReadonlySet<string>;
}

/**
 * Returns the base to diff a worktree against, so that the patch fits the project: for each file the latest
 * state that both had. A file that the worktree has not changed since is thereby left as the project has it.
 * Where the project has gone back to the commit from which the worktree started, that commit is the base.
 */
export async function findCommonBase(
  project: string,
  worktree: string,
  base: string,
  files: readonly string[],
): Promise<CommonBase> {
  const common = await readStates(worktree, ref, files);
  if (!common) return { tree: base, untouched: new Set() };
  const touched = await findTouched(project, common, files);
  const started = (await readStates(worktree, base, touched)) ?? new Map<string, string>();
  const isPolished = new Set(await findTouched(project, started, touched));
  const isTouched = new Set(touched);
  const tree = await withOwnIndex(async (options) => {
    await runGitChecked(project, ["read-tree", base], options);
    const gone = `0 ${"0".repeat(base.length)}\t`;
    const since = files.filter((name) => !isTouched.has(name) || isPolished.has(name));
    const input = [...since.map((name) => common.get(name) ?? `${gone}${name}`), ""].join("\0");
    await runGitChecked(project, ["update-index", "--replace", "-z", "--index-info"], { ...options, input });
    return (await runGitChecked(project, ["write-tree"], options)).toString().trim();
  });
  return { tree, untouched: new Set(files.filter((name) => !isTouched.has(name))) };
}

/** Those of these files that a tree holds, as git lists them. Undefined if there is no such tree. */
async function readStates(
  worktree: string,
  tree: string,
  files: readonly string[],
): Promise<ReadonlyMap<string, string> | undefined> {
  const { code, stdout } = await runGit(worktree, ["ls-tree", "-r", "-z", "--full-tree", tree]);
  if (code !== 0) return undefined;
  const names = new Set(files);
  const lines = stdout.toString().split("\0");
  return new Map(
    lines
      .map((line) => [line.slice(line.indexOf("\t") + 1), line] as const)
      .filter(([name]) => names.has(name)),
  );
}

/** Those of these files that the project has in another state. */
const findTouched = (
  project: string,
  states: ReadonlyMap<string, string>,
  files: readonly string[],
): Promise<readonly string[]> =>
  withOwnIndex(async (options) => {
    const input = [...states.values(), ""].join("\0");
    await runGitChecked(project, ["update-index", "-z", "--index-info"], { ...options, input });
    await runGit(project, ["update-index", "-q", "--refresh"], options);
    const differing = await runGitChecked(project, ["diff-files", "--name-only", "-z"], options);
    const touched = new Set(differing.toString().split("\0"));
    const isThere = await Promise.all(files.map((name) => exists(join(project, name))));
    return files.filter((name, index) => (states.has(name) ? touched.has(name) : isThere[index]));
  });

/** The repository's own index is not touched. */
async function withOwnIndex<T>(work: (options: GitOptions) => Promise<T>): Promise<T> {
  const index = join(tmpdir(), `tavrino-index-${randomUUID()}`);
  try {
    return await work({ env: { GIT_INDEX_FILE: index } });
  } finally {
    await rm(index, { force: true });
  }
}

const exists = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

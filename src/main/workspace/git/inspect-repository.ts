import { lstat, stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { type ChildResult, runChild } from "../../../shared/node/run-child.ts";
import { gitEnvironment, safeSettings } from "./git-environment.ts";
import {
  type GitSetting,
  harmlessSettings,
  isFromRepository,
  type ListedSetting,
} from "./program-settings.ts";

/** Where git works. */
export interface GitPlace {
  readonly folder: string;
  /** Of a repository that lies elsewhere. The folder is its working tree. */
  readonly gitDir?: string;
}

export interface Inspection {
  /** With these, nothing that the repository says makes git run a program. */
  readonly settings: readonly GitSetting[];
  /** Its configuration goes on in other files. */
  readonly hasIncludes: boolean;
  /** Set when the repository names a working tree, which could be the person's home folder. */
  readonly workTree?: string;
}

/** Git is missing or can't look through the repository, so nothing may be started there. */
export class GitUnavailable extends Error {}

/**
 * Whoever made a repository wrote its configuration, and that can name programs for git to run: its own
 * and that of every submodule, which git enters unasked. Git itself lists what there is, because no other
 * reader knows all of its grammar, inclusions and conditions.
 */
export async function inspectRepository(
  place: GitPlace,
  workTree?: string,
  outerIndexes: readonly string[] = [],
): Promise<Inspection> {
  const [listed, index] = await Promise.all([listSettings(place), findIndex(place, workTree)]);
  const own = listed.filter(isFromRepository);
  if (!workTree && !place.gitDir && own.some(({ key }) => key === "core.worktree")) {
    return inspectRepository(place, await folderWithRepository(place.folder));
  }
  const settings = harmlessSettings(listed);
  // A name that is no text can't be handed over, so it can't be overruled either.
  if (settings.some(({ key }) => key.includes("\uFFFD"))) throw new GitUnavailable("bad config name");

  // A broken submodule counts as a folder of the repository around it, which has been looked through.
  const env = gitEnvironment([...settings, ...safeSettings], workTree);
  const submodules = index && !outerIndexes.includes(index.path) ? await listSubmodules(index, env) : [];
  const indexes = index ? [...outerIndexes, index.path] : outerIndexes;
  const inner = await Promise.all(submodules.map((folder) => inspectRepository({ folder }, folder, indexes)));
  return {
    settings: [settings, ...inner.map((inspection) => inspection.settings)].flat(),
    hasIncludes:
      own.some(({ key }) => /^include(?:if)?\./.test(key)) || inner.some(({ hasIncludes }) => hasIncludes),
    ...(workTree && { workTree }),
  };
}

/** True when git, started in this folder without our care, could run a program that the repository names. */
export async function hasDangerousGitConfig(folder: string): Promise<boolean> {
  try {
    const { settings, hasIncludes } = await inspectRepository({ folder });
    // An included file can be one of the project's, which changes without anybody looking.
    if (settings.length > 0 || hasIncludes) return true;
    // Even "git status" runs this hook.
    const shared = await startGit({ folder }, ["rev-parse", "--git-common-dir"]);
    const hook = join(resolve(folder, withoutLineEnd(shared)), "hooks/post-index-change");
    return shared.code === 0 && (await exists(hook));
  } catch (error) {
    if (error instanceof GitUnavailable) return true;
    throw error;
  }
}

export const placeArguments = ({ folder, gitDir }: GitPlace): readonly string[] => [
  "-C",
  folder,
  ...(gitDir ? [`--git-dir=${gitDir}`, `--work-tree=${folder}`] : []),
];

/** Only for commands that read no file of the working tree. */
async function startGit(
  place: GitPlace,
  args: readonly string[],
  env = gitEnvironment(safeSettings),
): Promise<ChildResult> {
  try {
    return await runChild("git", [...placeArguments(place), ...args], { cwd: "/", env, timeoutMs: 20_000 });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    throw new GitUnavailable((error as Error).message);
  }
}

async function listSettings(place: GitPlace): Promise<readonly ListedSetting[]> {
  const listing = await startGit(place, ["config", "--list", "--includes", "--show-scope", "-z"]);
  if (listing.code !== 0) throw new GitUnavailable(listing.stderr.toString().trim());
  const fields = listing.stdout.toString().split("\0");
  const settings = fields.flatMap((scope, at) => {
    const setting = fields[at + 1];
    if (at % 2 === 1 || setting === undefined) return [];
    const [key = "", ...value] = setting.split("\n");
    return { scope, key, value: value.join("\n") };
  });
  if (!settings.some(({ scope }) => scope === "command")) {
    throw new GitUnavailable("git 2.31 or newer is needed");
  }
  return settings;
}

interface Index {
  readonly path: string;
  /** The repository's own folder, from which the paths in the index count. */
  readonly top: GitPlace;
}

async function findIndex(place: GitPlace, workTree?: string): Promise<Index | undefined> {
  const args = ["rev-parse", "--show-cdup", "--git-path", "index"];
  const found = await startGit(place, args, gitEnvironment(safeSettings, workTree));
  if (found.code !== 0) return undefined;
  const [up = "", ...path] = withoutLineEnd(found).split("\n");
  return {
    path: resolve(place.folder, path.join("\n")),
    top: { ...place, folder: resolve(place.folder, up) },
  };
}

const knownSubmodules = new Map<string, { readonly stamp: string; readonly paths: readonly string[] }>();

/** The folders inside a working tree which git enters as repositories of their own. */
async function listSubmodules({ path, top }: Index, env: NodeJS.ProcessEnv): Promise<readonly string[]> {
  const file = await stat(path, { bigint: true }).catch(() => undefined);
  if (!file) return [];
  const stamp = `${file.ino} ${file.mtimeNs} ${file.size}`;
  let known = knownSubmodules.get(path);
  if (known?.stamp !== stamp) {
    const listing = await startGit(top, ["ls-files", "--stage", "-z"], env);
    if (listing.code !== 0) throw new GitUnavailable(listing.stderr.toString().trim());
    const links = listing.stdout.toString().matchAll(/(?<=^|\0)160000 [^\t]*\t([^\0]*)/g);
    known = { stamp, paths: Array.from(links, ([, link = ""]) => link) };
    knownSubmodules.set(path, known);
  }
  const folders = known.paths.map((link) => join(top.folder, link));
  if (folders.some((folder) => folder.includes("\uFFFD"))) throw new GitUnavailable("bad submodule name");
  const areThere = await Promise.all(folders.map((folder) => exists(join(folder, ".git"))));
  return folders.filter((_, at) => areThere[at]);
}

async function folderWithRepository(folder: string): Promise<string> {
  for (let at = folder; ; at = dirname(at)) {
    if (await exists(join(at, ".git"))) return at;
    if (at === dirname(at)) return folder;
  }
}

const exists = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

const withoutLineEnd = ({ stdout }: ChildResult) => stdout.toString().slice(0, -1);

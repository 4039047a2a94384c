import { dirname, join, resolve } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { isInside } from "../../../shared/node/paths.ts";
import { type ChildResult, readingLimits, runChild } from "../../../shared/node/run-child.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { inWholeNames } from "./file-names.ts";
import { type FileStates, missing, readFileStates } from "./file-states.ts";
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
  /** Overrides that keep the repository's configuration from making git run a program. */
  readonly settings: readonly GitSetting[];
  /** The settings stay valid as long as these files are unchanged. */
  readonly files: FileStates;
  /** The settings can't be cached: other files are included, or the repository is incomplete. */
  readonly isUncertain: boolean;
  /** Set when the repository names a working tree, which could be the person's home folder. */
  readonly workTree?: string;
  readonly isWorkTree: boolean;
  /** The folder's path within its repository: empty for the top, else ending in "/". */
  readonly prefix: string;
  /**
   * Plain git could run a program that the repository names, even just to look at it. Our own git calls replace
   * the settings and run no hooks.
   */
  readonly isDangerous: boolean;
}

/** Git is missing or can't inspect the repository, so no git command may run there. */
export class GitUnavailable extends Error {}

/**
 * A repository's configuration is untrusted, and can name programs for git to run; so can that of every
 * submodule, which git enters by itself. Git itself is asked to list the settings, because no other parser
 * knows all of its grammar, includes and conditions.
 */
export async function inspectRepository(
  place: GitPlace,
  workTree?: string,
  outerIndexes: readonly string[] = [],
): Promise<Inspection> {
  const repository = await findRepository(place, workTree);
  // Read first, so that a change during the inspection is noticed.
  const files = await readFileStates(repository.files);
  const listed = await listSettings(place);
  const own = listed.filter(isFromRepository);
  if (!workTree && own.some(({ key }) => key === "core.worktree")) {
    return inspectRepository(place, await folderWithRepository(place.folder));
  }
  const settings = harmlessSettings(listed);
  // A key that is not valid text can't be passed to git, so it can't be overridden either.
  if (settings.some(({ key }) => key.includes("\uFFFD"))) throw new GitUnavailable("bad config name");
  const hasIncludes = own.some(({ key }) => /^include(?:if)?\./.test(key));
  const isIncomplete = !repository.index && [...files.values()].some((state) => state !== missing);
  const { isWorkTree, prefix } = repository;
  const hooks = hooksFolder(repository, own);
  const hookFiles = await readFileStates(hooks === undefined ? [] : [join(hooks, "post-index-change")]);
  const isDangerous =
    [...hookFiles.values()].some((state) => state !== missing) ||
    settings.some(({ key }) => (key === "core.hookspath" ? hooks === undefined : !isCalledByName(key)));
  const itself = {
    settings,
    files: new Map([...files, ...hookFiles]),
    isUncertain: hasIncludes || isIncomplete,
    isDangerous,
  };

  // A broken submodule is a mere folder to git, which then finds the repository around it again.
  const isKnown = outerIndexes.includes(repository.index);
  const env = gitEnvironment([...settings, ...safeSettings], workTree);
  const submodules = isKnown ? [] : await listSubmodules(repository, env);
  const links = await readFileStates(submodules.map((folder) => join(folder, ".git")));
  const inner = await Promise.all(
    submodules
      .filter((folder) => links.get(join(folder, ".git")) !== missing)
      .map((folder) => inspectRepository({ folder }, folder, [...outerIndexes, repository.index])),
  );
  const all = [itself, ...inner];
  return {
    settings: all.flatMap((each) => each.settings),
    files: new Map([...links, ...all.flatMap((each) => [...each.files])]),
    isUncertain: all.some((each) => each.isUncertain),
    ...(workTree && { workTree }),
    isWorkTree,
    prefix,
    isDangerous: all.some((each) => each.isDangerous),
  };
}

/** Nobody else runs an alias, except that git itself calls "remote-…" for a protocol. */
const isCalledByName = (key: string) => /^alias\.(?!remote-)/.test(key);

/**
 * Where git finds the repository's hooks. Undefined if its configuration names a folder outside the project; tools
 * such as Husky keep them among the project's files.
 */
function hooksFolder({ top, commonDir }: Repository, own: readonly GitSetting[]): string | undefined {
  const named = own.findLast(({ key }) => key === "core.hookspath")?.value;
  if (named === undefined) return commonDir && join(commonDir, "hooks");
  // Git reads these as the home folder and as its own.
  if (/^(?:~|%\(prefix\)\/)/.test(named)) return undefined;
  const folder = resolve(top.folder, named);
  // A linked working tree may name the hooks of the main one.
  const projects = [top.folder, ...(commonDir ? [dirname(commonDir)] : [])];
  return projects.some((project) => isInside(project, folder)) ? folder : undefined;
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
  onStdout?: (chunk: Buffer) => void,
): Promise<ChildResult> {
  try {
    const options = { cwd: "/", env, ...readingLimits, maxBytes: 1024 ** 3, onStdout };
    return await runChild("git", [...placeArguments(place), ...args], options);
  } catch (error) {
    if (errorCode(error) !== "ENOENT") throw error;
    throw new GitUnavailable(translate("core.git.errors.notInstalled"));
  }
}

interface Repository {
  /** The folder from which the paths in the index count. */
  readonly top: GitPlace;
  readonly isWorkTree: boolean;
  readonly prefix: string;
  /** Empty when there is no repository. */
  readonly index: string;
  /** Undefined when there is no repository. */
  readonly commonDir?: string;
  /** They say which repository it is, and how it is configured. */
  readonly files: readonly string[];
}

/** Without one of the last three, git takes a repository further up. */
const ownFiles = ["index", "config", "config.worktree", "commondir", "HEAD", "objects", "refs"];

async function findRepository(place: GitPlace, workTree?: string): Promise<Repository> {
  const args = [
    "rev-parse",
    "--is-inside-work-tree",
    "--show-cdup",
    "--show-prefix",
    "--git-common-dir",
    ...ownFiles.flatMap((name) => ["--git-path", name]),
  ];
  const found = await startGit(place, args, gitEnvironment(safeSettings, workTree));
  const lines = found.code === 0 ? found.stdout.toString().split("\n").slice(0, -1) : ["false", "/"];
  const [isWorkTree, up = "", prefix = "", common, ...names] = lines;
  const paths = names.map((name) => resolve(place.folder, name));
  if (paths.length > ownFiles.length) throw new GitUnavailable("a line break in the repository's path");
  const top = resolve(place.folder, up);
  // A new repository further down would take this one's place.
  const entries = foldersUpTo(place.folder, top).map((folder) => join(folder, ".git"));
  return {
    top: { ...place, folder: top },
    isWorkTree: isWorkTree === "true",
    prefix,
    index: paths[0] ?? "",
    ...(common && { commonDir: resolve(place.folder, common) }),
    files: [...paths, ...entries],
  };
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

const knownSubmodules = new Map<string, { readonly state?: string; readonly folders: readonly string[] }>();

/** The folders inside a working tree which git enters as repositories of their own. */
async function listSubmodules(
  { index, top }: Repository,
  env: NodeJS.ProcessEnv,
): Promise<readonly string[]> {
  const state = (await readFileStates([index])).get(index);
  if (index === "" || state === missing) return [];
  const known = knownSubmodules.get(index);
  if (known && known.state === state) return known.folders;
  const links: string[] = [];
  // There can be a million entries, so they are read as they arrive.
  const read = inWholeNames((entries) => links.push(...readLinks(entries)));
  const listing = await startGit(top, ["ls-files", "--stage", "-z"], env, read);
  if (listing.code !== 0) throw new GitUnavailable(listing.stderr.toString().trim());
  const folders = links.map((link) => join(top.folder, link));
  if (folders.some((folder) => folder.includes("\uFFFD"))) throw new GitUnavailable("bad submodule name");
  knownSubmodules.set(index, { state, folders });
  return folders;
}

/** Returns the index entries that are submodules. Only these are decoded. */
function readLinks(index: Buffer): readonly string[] {
  const links: string[] = [];
  for (let at = index.indexOf("160000 "); at !== -1; at = index.indexOf("160000 ", at + 1)) {
    const isStart = at === 0 || index[at - 1] === 0;
    if (isStart) links.push(index.toString("utf8", index.indexOf("\t", at) + 1, index.indexOf(0, at)));
  }
  return links;
}

async function folderWithRepository(folder: string): Promise<string> {
  for (const at of foldersUpTo(folder, "/")) if (await exists(join(at, ".git"))) return at;
  return folder;
}

/** The folder and those above it, up to the top one. */
function foldersUpTo(folder: string, top: string): readonly string[] {
  const above = dirname(folder);
  return folder === top || above === folder ? [folder] : [folder, ...foldersUpTo(above, top)];
}

const exists = async (path: string) => (await readFileStates([path])).get(path) !== missing;

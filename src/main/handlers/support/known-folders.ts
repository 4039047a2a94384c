import { realpath } from "node:fs/promises";
import { askFolder, requireAnswer } from "../../../shared/node/ask-folder.ts";
import { isInside } from "../../../shared/node/paths.ts";
import type { ProjectEntry } from "../../../shared/projects/project.ts";
import { isAbsoluteAnyPlatform, isOnOtherShare } from "../../../shared/system/platform-paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";

/** The folders of this computer in which pages may have files read, written and run. */
export interface KnownFolders {
  roots(): Promise<readonly string[]>;
  isAddedProject(path: string): boolean;
  /**
   * A project, the worktree of a thread, or the folder of a thread without a project. One whose drive doesn't
   * answer is not known for the time being.
   */
  isKnownRoot(path: string): Promise<boolean>;
  /** Returns the folder, or throws if it isn't known or doesn't answer. */
  requireKnownRoot(path: string): Promise<string>;
  isInsideKnownRoot(path: string): Promise<boolean>;
}

export function createKnownFolders(
  projects: () => readonly Pick<ProjectEntry, "path" | "remote">[],
  threads: () => readonly ThreadFolders[] | Promise<readonly ThreadFolders[]>,
): KnownFolders {
  const knownRoots = async () => [
    // A project on a server has no folder here.
    ...projects().flatMap((project) => (project.remote ? [] : project.path)),
    ...(await threads()).flatMap(({ worktree, noFolder, projectPath, cwd }) => [
      // A project further down in its repository is also further down in the worktree.
      ...(worktree && !worktree.removed ? [worktree.path, cwd] : []),
      ...(noFolder ? [projectPath] : []),
    ]),
  ];
  const isRoot = async (path: string) => (await knownRoots()).includes(path);

  return {
    roots: knownRoots,
    isAddedProject: (path) => projects().some((project) => project.path === path),
    isKnownRoot: async (path) => (await isRoot(path)) && (await askFolder(path)) !== "silent",
    async requireKnownRoot(path) {
      if (await isRoot(path)) {
        await requireAnswer(path);
        return path;
      }
      const isRemote = projects().some((project) => project.path === path && project.remote);
      throw new Error(translate(isRemote ? "core.ssh.errors.localOnly" : "core.main.errors.notAddedProject"));
    },
    async isInsideKnownRoot(path) {
      if (!isAbsoluteAnyPlatform(path) || path.includes("\0")) return false;
      const roots = await knownRoots();
      if (roots.some((root) => isInside(root, path))) return true;
      if (isOnOtherShare(path, roots, process.platform)) return false;
      const realPath = await realPathOr(path);
      const realRoots = await Promise.all(roots.map(realPathOr));
      return realRoots.some((root) => isInside(root, realPath));
    },
  };
}

type ThreadFolders = Pick<ThreadSummary, "projectPath" | "noFolder" | "worktree" | "cwd">;

/** The path with its links resolved, or as it is when that fails. */
export const realPathOr = async (path: string): Promise<string> =>
  (await askFolder(path)) === "silent" ? path : realpath(path).catch(() => path);

import type { Platform } from "../system/platform.ts";
import { comparablePath, isNetworkPath, isRootLikeFolder, isWithin } from "../system/platform-paths.ts";

export interface ProjectFolderContext {
  readonly platform: Platform;
  readonly home: string;
  /** The application's own data. */
  readonly appData: string;
  /** Where tasks get their separate worktrees. */
  readonly worktrees: string;
  /** The folders of the other projects. */
  readonly existing: readonly string[];
}

/** Returns why a folder can't become a project, or undefined if it can. */
export function classifyProjectFolder(
  path: string,
  { platform, home, appData, worktrees, existing }: ProjectFolderContext,
): "network" | "duplicate" | "protected" | "worktree" | undefined {
  const isSame = (other: string) => comparablePath(other, platform) === comparablePath(path, platform);
  if (isNetworkPath(path)) return "network";
  if (existing.some(isSame)) return "duplicate";
  if (isRootLikeFolder(path, platform) || isSame(home)) return "protected";
  if (isWithin(worktrees, path, platform)) return "worktree";
  if (isWithin(appData, path, platform) || isWithin(path, appData, platform)) return "protected";
  return undefined;
}

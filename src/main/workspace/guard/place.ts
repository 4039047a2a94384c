import { homedir } from "node:os";
import { isAbsolute, resolve, sep } from "node:path";
import { expandHome, isInside } from "../../../shared/node/paths.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import { isOnOtherShare } from "../../../shared/system/platform-paths.ts";
import type { Disk } from "./paths/disk.ts";

/** Where a tool call happens. */
export interface Place {
  /** The working folder. */
  readonly cwd: string;
  /** What the task may use of the application's data: its worktree, or else the working folder. */
  readonly ownFolder: string;
  readonly home: string;
  readonly platform: Platform;
  readonly disk: Disk;
}

export function placeOf(cwd: string, disk: Disk, options: Partial<Place> = {}): Place {
  const { ownFolder = cwd, home = homedir(), platform = process.platform } = options;
  const nearDisk = platform === "win32" ? withoutOtherShares(disk, [cwd, ownFolder, home]) : disk;
  return { cwd, ownFolder, home, platform, disk: nearDisk };
}

/** Takes a path to another computer as written, because a look there would already tell it something. */
function withoutOtherShares(disk: Disk, folders: readonly string[]): Disk {
  const ifNear =
    <Answer>(ask: (path: string) => Answer, otherwise: (path: string) => Answer) =>
    (path: string) =>
      isOnOtherShare(path, folders, "win32") ? otherwise(path) : ask(path);
  return {
    realPath: ifNear(disk.realPath, (path) => resolve(path)),
    entry: ifNear(disk.entry, () => undefined),
    names: ifNear(disk.names, () => []),
    links: ifNear(disk.links, () => []),
    text: ifNear(disk.text, () => ""),
    hasRiskyGitConfig: ifNear(disk.hasRiskyGitConfig, () => true),
  };
}

/**
 * Returns the absolute path with ".." left in, because ".." applies only after the links before it are
 * resolved.
 */
export function fullPath(path: string, { cwd, home }: Place): string {
  const expanded = expandHome(path, home);
  if (!isAbsolute(expanded)) return `${cwd}${sep}${expanded}`;
  return expanded.replace(ownProcess, (_all, link: string) => (link === "cwd" ? cwd : ""));
}

/** These paths mean the command's own working folder and root, which differ from those of this process. */
const ownProcess = /^\/+proc\/+(?:thread-)?self\/+(cwd|root)(?=\/)/;

/** Inside the folder as both are written, and also once their links are resolved. */
export function isReallyInside(folder: string, path: string, disk: Disk): boolean {
  return isInside(folder, path) && isInside(disk.realPath(folder), disk.realPath(path));
}

import type { Platform } from "./platform.ts";

/**
 * Rules for paths as people and agents write them on any system. They look at the text alone: where
 * links or ".." matter, resolve the paths first.
 */
export const isAbsoluteAnyPlatform = (path: string): boolean => /^(?:\/|\\\\|[a-z]:[\\/])/i.test(path);

/** Two spellings of one path are equal in this form. */
export function comparablePath(path: string, platform: Platform): string {
  const slashed = path.replaceAll("\\", "/");
  let end = slashed.length;
  while (end > 1 && slashed[end - 1] === "/") end--;
  const trimmed = slashed.slice(0, end);
  return platform === "win32" || /^[a-z]:\//i.test(trimmed) ? trimmed.toLowerCase() : trimmed;
}

/** True for the folder itself and for what lies below it. */
export function isWithin(root: string, candidate: string, platform: Platform): boolean {
  if (root === "") return false;
  const folder = comparablePath(root, platform);
  const path = comparablePath(candidate, platform);
  return path === folder || path.startsWith(folder.endsWith("/") ? folder : `${folder}/`);
}

/** The top of a disk or of a mounted volume. */
export function isRootLikeFolder(path: string, platform: Platform): boolean {
  const comparable = comparablePath(path, platform);
  if (comparable === "" || comparable === "/") return true;
  return (platform === "win32" ? /^[a-z]:$/ : /^\/Volumes\/[^/]+$/i).test(comparable);
}

/** A server and a share: "\\server\share". */
export const isNetworkPath = (path: string): boolean => /^(?:\\\\|\/\/)[^\\/]+[\\/]/.test(path);

/**
 * Whether the path leads to another server or share than those on which these folders lie. Merely looking
 * there makes Windows sign in to the server, and its name could carry what an agent has read.
 */
export function isOnOtherShare(path: string, folders: readonly string[], platform: Platform): boolean {
  if (platform !== "win32" || !/^[\\/]{2}/.test(path)) return false;
  const share = /^\/\/[^/]+\/[^/]+/.exec(comparablePath(path, platform))?.[0] ?? "";
  return !folders.some((folder) => isWithin(share, folder, platform));
}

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

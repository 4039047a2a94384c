import type { Platform } from "../../shared/system/platform.ts";

/** An application that a desktop starts has a shorter search path than a terminal. */
const usualFolders = ["/opt/homebrew/bin", "/usr/local/bin", "/usr/bin", "/bin", "/usr/sbin", "/sbin"];

export function extendSearchPath(path: string, platform: Platform): string {
  if (platform === "win32") return path;
  return [...new Set([...path.split(":").filter(Boolean), ...usualFolders])].join(":");
}

import { lstat, realpath } from "node:fs/promises";
import { isInside } from "../../../shared/node/paths.ts";
import { isAbsoluteAnyPlatform } from "../../../shared/system/platform-paths.ts";
import { realPathOr } from "./known-folders.ts";

export interface AttachmentRules {
  readonly userData: string;
  /** Whether the path lies in a folder of keys or credentials. */
  isSensitive(path: string): boolean | Promise<boolean>;
}

/** The files that a page may attach to a message, in order. Others are silently skipped. */
export async function attachablePaths(
  paths: readonly string[],
  limit: number,
  rules: AttachmentRules,
): Promise<readonly string[]> {
  const isAttachable = await Promise.all(paths.map((path) => isAttachablePath(path, rules)));
  return paths.filter((_, index) => isAttachable[index]).slice(0, limit);
}

async function isAttachablePath(path: string, rules: AttachmentRules): Promise<boolean> {
  if (!isAbsoluteAnyPlatform(path) || path.includes("\0")) return false;
  try {
    // A link could be changed between this test and the reading.
    if (!(await lstat(path)).isFile()) return false;
    const realPath = await realpath(path);
    const realUserData = await realPathOr(rules.userData);
    if ([path, realPath].some((each) => isInside(rules.userData, each))) return false;
    if (isInside(realUserData, realPath)) return false;
    return !(await rules.isSensitive(path)) && !(await rules.isSensitive(realPath));
  } catch {
    // What can't be looked at can't be attached either.
    return false;
  }
}

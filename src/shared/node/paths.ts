import { readlink, realpath } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { errorCode } from "../errors.ts";

/** True when the path is the folder itself or lies below it. Compares texts: resolve links first where they matter. */
export function isInside(folder: string, path: string): boolean {
  // The guard asks this for each of thousands of paths, and most need no normalizing.
  if (isNormal(folder) && isNormal(path)) return path === folder || path.startsWith(`${folder}/`);
  const between = relative(folder, path);
  return between === "" || (between !== ".." && !between.startsWith(`..${sep}`) && !isAbsolute(between));
}

/** Like `resolve`, but several times quicker for a path that is already in normal form. */
export const resolveQuickly = (path: string): string => (isNormal(path) ? path : resolve(path));

/** Like `relative`, but several times quicker for a path in normal form below the folder. */
export function relativeQuickly(folder: string, path: string): string {
  const isBelow = path.startsWith(folder) && path.charAt(folder.length) === "/" && folder !== "";
  return isBelow && isNormal(path) ? path.slice(folder.length + 1) : relative(folder, path);
}

const isNormal = (path: string) => sep === "/" && path.startsWith("/") && !/\/\.{0,2}(?:\/|$)/.test(path);

/**
 * The path with all links resolved. Of a path that does not exist yet, the part that exists is resolved. Of a link to
 * nothing, this is the place where a file appears that is written there.
 */
export async function realPathAllowingMissing(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    const parent = await realPathAllowingMissing(missingParent(path, error));
    const place = join(parent, basename(path));
    const target = await readlink(place).catch(() => undefined);
    if (target === undefined) return place;
    return realPathAllowingMissing(isAbsolute(target) ? target : `${parent}${sep}${target}`);
  }
}

function missingParent(path: string, error: unknown): string {
  const parent = dirname(path);
  if (!["ENOENT", "ENOTDIR"].includes(errorCode(error) ?? "") || parent === path) throw error;
  return parent;
}

/** "~" and "~/x" stand for the home folder and what lies in it; everything else stays as it is. */
export function expandHome(path: string, home = homedir()): string {
  if (path === "~") return home;
  return path.startsWith("~/") || path.startsWith(`~${sep}`) ? join(home, path.slice(2)) : path;
}

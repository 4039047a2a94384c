import { compileGlob } from "./glob.ts";

/** The files that an agent never sees unless the person says otherwise. */
export const defaultIgnorePatterns: readonly string[] = [
  ".env*",
  "*.pem",
  "*.key",
  "id_rsa*",
  ".npmrc",
  ".netrc",
  "secrets/",
];

export interface IgnoreRule {
  /** Re-includes what an earlier rule excluded. */
  readonly negated: boolean;
  readonly dirOnly: boolean;
  /** Takes a path below the root in lower case, with "/" between its names. */
  readonly matches: (path: string) => boolean;
}

/**
 * Reads patterns as git does: "!" negates, a trailing slash matches only folders, a leading one anchors at
 * the root.
 */
export function compileIgnorePatterns(lines: readonly string[]): readonly IgnoreRule[] {
  return lines.flatMap((line) => {
    const trimmed = line.trim();
    const negated = trimmed.startsWith("!");
    const pattern = negated ? trimmed.slice(1).trim() : trimmed;
    const dirOnly = pattern.endsWith("/");
    const names = pattern.split("/");
    while (names.at(-1) === "") names.pop();
    const isAnchored = names[0] === "";
    while (names[0] === "") names.shift();
    if (names.length === 0 || trimmed.startsWith("#")) return [];
    const isAnywhere = !isAnchored && names.length === 1;
    const glob = `${isAnywhere ? "**/" : ""}${names.join("/").toLowerCase()}`;
    return [{ negated, dirOnly, matches: compileGlob(glob, { matchesBelow: true }) }];
  });
}

export interface RelativePath {
  /** Empty for the root itself. An absolute path outside the root is given from the top of its disk. */
  readonly relPath: string;
  readonly outsideCwd: boolean;
}

const drive = /^[a-z]:(?=\/|$)/i;

export function relativeToRoot(path: string, root: string): RelativePath {
  const folder = withSlashes(root);
  let full = withSlashes(path);
  // Windows does not tell letter cases apart: the path takes those of the root.
  const isOnDrive = drive.test(full) || drive.test(folder);
  if (folder !== "" && isOnDrive && full.slice(0, folder.length).toLowerCase() === folder.toLowerCase()) {
    full = folder + full.slice(folder.length);
  }
  if (folder !== "" && full === folder) return { relPath: "", outsideCwd: false };
  if (folder !== "" && full.startsWith(`${folder}/`)) {
    return { relPath: withoutDot(full.slice(folder.length + 1)), outsideCwd: false };
  }
  if (!full.startsWith("/") && !drive.test(full)) {
    const relPath = withoutDot(full);
    return { relPath, outsideCwd: relPath === ".." || relPath.startsWith("../") };
  }
  return { relPath: full.replace(drive, "").replace(/^\/+/, ""), outsideCwd: true };
}

function withSlashes(path: string): string {
  const slashed = path.replaceAll("\\", "/");
  let end = slashed.length;
  while (slashed[end - 1] === "/") end--;
  return slashed.slice(0, end);
}

const withoutDot = (path: string): string => (path.startsWith("./") ? path.slice(2) : path);

/** Whether the agent must not see the file. The last rule that matches decides. */
export function isIgnoredPath(
  path: string,
  root: string,
  rules: readonly IgnoreRule[],
  isDirectory = false,
): boolean {
  if (path === "" || rules.length === 0) return false;
  const relPath = relativeToRoot(path, root).relPath.toLowerCase();
  if (relPath === "") return false;
  const parent = relPath.slice(0, Math.max(relPath.lastIndexOf("/"), 0));
  let isIgnored = false;
  for (const { negated, dirOnly, matches } of rules) {
    // A file can only lie in an ignored folder, never be one.
    const tested = dirOnly && !isDirectory ? parent : relPath;
    if (tested !== "" && isIgnored === negated && matches(tested)) isIgnored = !negated;
  }
  return isIgnored;
}

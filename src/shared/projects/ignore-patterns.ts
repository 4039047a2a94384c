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

/** The lines of the ignore files that a project brings along. */
interface ProjectIgnoreLines {
  readonly lines: readonly string[];
  /** The files of the project that git tracks, or at least those that a default pattern hides. */
  readonly tracked: readonly string[];
}

/** The person's own lines are plain texts. */
export type IgnorePatterns = readonly (string | ProjectIgnoreLines)[];

/** Who hides a file. A later one outranks those before it. */
const origins = ["project", "default", "person"] as const;
type Origin = (typeof origins)[number];

export interface IgnoreRule {
  /** Re-includes what an earlier rule excluded. */
  readonly negated: boolean;
  readonly origin: Origin;
  /** Of the files that a default pattern hides, a project's own rule re-includes only these. */
  readonly tracked?: ReadonlySet<string>;
  readonly dirOnly: boolean;
  /** Takes a path below the root in lower case, with "/" between its names. */
  readonly matches: (path: string) => boolean;
}

/**
 * Reads patterns as git does: "!" negates, a trailing slash matches only folders, a leading one anchors at
 * the root.
 */
export function compileIgnorePatterns(patterns: IgnorePatterns): readonly IgnoreRule[] {
  return patterns.flatMap((pattern) => {
    if (typeof pattern !== "string") {
      return compileLines(pattern.lines, { origin: "project", tracked: new Set(pattern.tracked) });
    }
    return compileLines([pattern], {
      origin: defaultIgnorePatterns.includes(pattern.trim()) ? "default" : "person",
    });
  });
}

function compileLines(
  lines: readonly string[],
  source: Pick<IgnoreRule, "origin" | "tracked">,
): readonly IgnoreRule[] {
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
    return [{ ...source, negated, dirOnly, matches: compileGlob(glob, { matchesBelow: true }) }];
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

/** Whether the agent must not see the file. The last rule that matches decides, if its origin lets it. */
export function isIgnoredPath(
  path: string,
  root: string,
  rules: readonly IgnoreRule[],
  isDirectory = false,
): boolean {
  if (path === "" || rules.length === 0) return false;
  const place = relativeToRoot(path, root);
  const relPath = place.relPath.toLowerCase();
  if (relPath === "") return false;
  const parent = relPath.slice(0, Math.max(relPath.lastIndexOf("/"), 0));
  let hiddenBy: Origin | undefined;
  for (const rule of rules) {
    const { negated, dirOnly, matches } = rule;
    // A file can only lie in an ignored folder, never be one.
    const tested = dirOnly && !isDirectory ? parent : relPath;
    const matters = negated ? canShow(rule, hiddenBy, place) : rankOf(rule.origin) > rankOf(hiddenBy);
    if (matters && tested !== "" && matches(tested)) hiddenBy = negated ? undefined : rule.origin;
  }
  return hiddenBy !== undefined;
}

const rankOf = (origin: Origin | undefined): number => (origin ? origins.indexOf(origin) : -1);

/** A downloaded project must not uncover keys: it can only show what is its own. */
function canShow(
  { origin, tracked }: IgnoreRule,
  hiddenBy: Origin | undefined,
  { relPath, outsideCwd }: RelativePath,
): boolean {
  if (origin !== "project" || hiddenBy === "project") return hiddenBy !== undefined;
  return hiddenBy === "default" && !outsideCwd && tracked?.has(withoutDetours(relPath)) === true;
}

/** "src/../a" is "a". */
function withoutDetours(path: string): string {
  const names: string[] = [];
  for (const name of path.split("/")) {
    if (name === ".." && names.length > 0) names.pop();
    else if (name !== "" && name !== ".") names.push(name);
  }
  return names.join("/");
}

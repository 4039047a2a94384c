import { isRecord } from "../../../../shared/is-record.ts";
import { memoizeLatest } from "../../../../shared/memoize.ts";
import { isInside, relativeQuickly } from "../../../../shared/node/paths.ts";
import {
  compileIgnorePatterns,
  type IgnorePatterns,
  type IgnoreRule,
  isIgnoredPath,
} from "../../../../shared/projects/ignore-patterns.ts";
import { fullPath, type Place } from "../place.ts";
import { decoded, pathInAddress } from "./file-address.ts";

export interface PrivateFiles {
  readonly rules: readonly IgnoreRule[];
  /** A quick filter: matches every lower-case path that a rule could match. */
  readonly quickFilter: RegExp;
}

/** Compiles the patterns of files that are hidden from the agent. */
export const privateFilesOf = (patterns: IgnorePatterns): PrivateFiles => compiled(JSON.stringify(patterns));

// Each command that an agent runs asks for the same few.
const compiled = memoizeLatest((json: string): PrivateFiles => {
  const patterns: IgnorePatterns = JSON.parse(json);
  const parts = patterns
    .flatMap((pattern) => (typeof pattern === "string" ? pattern : pattern.lines))
    .filter((line) => /^\s*[^!#\s]/.test(line))
    .map((line) =>
      line
        .trim()
        .toLowerCase()
        .split(/[*?/]+/),
    )
    .map((texts) => texts.reduce((longest, text) => (text.length > longest.length ? text : longest), ""));
  const quickFilter = parts.map((text) => text.replace(/[^\p{L}\p{N}_ ]/gu, "\\$&")).join("|");
  return { rules: compileIgnorePatterns(patterns), quickFilter: new RegExp(quickFilter || "$^") };
}, 16);

/** Whether the path, or the file that it links to, is hidden from the agent. */
export function isPrivate(path: string, files: PrivateFiles, place: Place): boolean {
  if (files.rules.length === 0) return false;
  if (isPrivateAsWritten(path, files, place)) return true;
  const real = place.disk.realPath(fullPath(path, place));
  const root = place.disk.realPath(place.cwd);
  const shown = isInside(root, real) ? relativeQuickly(root, real) : real;
  return shown !== path && isPrivateAsWritten(shown, files, place);
}

export function isPrivateAsWritten(
  path: string,
  { rules, quickFilter }: PrivateFiles,
  place: Place,
): boolean {
  if (!quickFilter.test(path.toLowerCase())) return false;
  if (isIgnoredPath(path, place.cwd, rules)) return true;
  const isFolder = () => path.endsWith("/") || place.disk.entry(fullPath(path, place))?.kind === "folder";
  return isIgnoredPath(path, place.cwd, rules, true) && isFolder();
}

const pathName = /path|file|dir|folder|target|source|src|dest|uri|url/i;

/** Every text in the arguments of a tool that looks like a path, or stands under a name for one. */
export function pathsInArguments(input: unknown, name = "", depth = 0): readonly string[] {
  if (typeof input === "string") {
    const text = input.trim();
    if (text === "" || text.length > 1_024 || /^https?:\/\//i.test(text)) return [];
    if (/^file:\/\//i.test(text)) return [pathInAddress(text) ?? decoded(text.slice("file://".length))];
    return pathName.test(name) || /^\.|[/\\]|\.[a-z\d]{1,8}$/i.test(text) ? [text] : [];
  }
  if (depth >= 5) return [];
  if (Array.isArray(input)) return input.flatMap((element) => pathsInArguments(element, name, depth + 1));
  if (!isRecord(input)) return [];
  return Object.entries(input).flatMap(([key, value]) => pathsInArguments(value, key, depth + 1));
}

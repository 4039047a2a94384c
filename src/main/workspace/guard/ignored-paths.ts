import { relative } from "node:path";
import { isRecord } from "../../../shared/is-record.ts";
import { isInside } from "../../../shared/node/paths.ts";
import { type IgnoreRule, isIgnoredPath } from "../../../shared/projects/ignore-patterns.ts";
import { fullPath, type Place } from "./place.ts";

/** The path, or the file that it leads to, is kept from the agent. */
export function isIgnored(path: string, rules: readonly IgnoreRule[], place: Place): boolean {
  if (rules.length === 0) return false;
  if (isIgnoredAsWritten(path, rules, place)) return true;
  const real = place.disk.realPath(fullPath(path, place));
  const root = place.disk.realPath(place.cwd);
  const shown = isInside(root, real) ? relative(root, real) : real;
  return shown !== path && isIgnoredAsWritten(shown, rules, place);
}

export function isIgnoredAsWritten(path: string, rules: readonly IgnoreRule[], place: Place): boolean {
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
    if (/^file:\/\//i.test(text)) return [decoded(text.slice("file://".length))];
    return pathName.test(name) || /^\.|[/\\]|\.[a-z\d]{1,8}$/i.test(text) ? [text] : [];
  }
  if (depth >= 5) return [];
  if (Array.isArray(input)) return input.flatMap((element) => pathsInArguments(element, name, depth + 1));
  if (!isRecord(input)) return [];
  return Object.entries(input).flatMap(([key, value]) => pathsInArguments(value, key, depth + 1));
}

export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    // Not everything with a "%" in it is encoded.
    return text;
  }
}

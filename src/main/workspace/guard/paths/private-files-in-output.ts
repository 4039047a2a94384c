/** Removes lines about private files from the output of search tools. */
import { isRecord } from "../../../../shared/is-record.ts";
import {
  compileIgnorePatterns,
  type IgnorePatterns,
  type IgnoreRule,
  isIgnoredPath,
} from "../../../../shared/projects/ignore-patterns.ts";

const maxDepth = 8;
/** Longer ones are no paths. */
const maxPathLength = 4_096;
/** A file name may look like "a:1:b"; this limits how many readings are tried. */
const maxColons = 50;

/** Works on strings, arrays and records; the result has the same shape. */
export function filterIgnoredResult(value: unknown, root: string, patterns: IgnorePatterns): unknown {
  const rules = compileIgnorePatterns(patterns);
  return rules.length === 0 ? value : filtered(value, root, rules, 0);
}

function filtered(value: unknown, root: string, rules: readonly IgnoreRule[], depth: number): unknown {
  if (typeof value === "string") return filteredText(value, root, rules);
  if (depth >= maxDepth) return value;
  if (Array.isArray(value)) return value.map((element) => filtered(element, root, rules, depth + 1));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [key, filtered(field, root, rules, depth + 1)]),
  );
}

/** Drops lines such as ".env:3:KEY=1", and blocks that stand below the path of a file. */
function filteredText(text: string, root: string, rules: readonly IgnoreRule[]): string {
  const isIgnored = (path: string) => isIgnoredPath(path.replace(/^\.\//, ""), root, rules);
  const lines = text.split("\n");
  let isInIgnoredBlock = false;
  const kept = lines.filter((line, index) => {
    const content = line.trim();
    const paths = hitPaths(content);
    if (paths.some(isIgnored)) {
      isInIgnoredBlock = true;
      return false;
    }
    if (content === "" || content === "--") isInIgnoredBlock = false;
    if (content === "" || startsWithNumber.test(content)) return !isInIgnoredBlock;
    // "a-1-b/.env" may be a context line of "a" or the heading of a file, so it counts as both.
    const isHit = /:\d+:/.test(content) && !startsWithNumber.test(lines[index + 1]?.trim() ?? "");
    if (isHit || paths.length > 0) isInIgnoredBlock = false;
    if (!isHit && looksLikePath(content)) isInIgnoredBlock = isIgnored(content.replace(/:$/, ""));
    return !isInIgnoredBlock;
  });
  return kept.join("\n");
}

const startsWithNumber = /^\d+[:-]/;

/** Every reading of the line as path, line number and text: the path itself may hold such numbers. */
function hitPaths(line: string): readonly string[] {
  const paths: string[] = [];
  for (const { index } of line.slice(0, maxPathLength).matchAll(/[:-](?=\d+[:-])/g)) {
    if (index > 0) paths.push(line.slice(0, index));
    if (paths.length === maxColons) break;
  }
  return paths;
}

const looksLikePath = (line: string): boolean =>
  line.length < 512 && (line.startsWith(".") || line.includes("/") || /\.\w{1,8}:?$/.test(line));

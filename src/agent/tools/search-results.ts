import { shorten } from "./cut-text.ts";
import { countOf } from "./describe-changes.ts";

export interface FileMatches {
  readonly path: string;
  /** "12:text" is a match, "11-text" stands beside one, "--" is a gap. */
  readonly lines: readonly string[];
}

const maxShownLines = 250;
const maxShownCharacters = 40_000;
const maxLineLength = 500;

/** Reads lines of path, NUL, line number and text; those of one file follow each other. */
export function parseMatches(output: string): readonly FileMatches[] {
  const files = new Map<string, string[]>();
  let current: string[] = [];
  for (const line of output.split("\n")) {
    const end = line.indexOf("\0");
    if (end < 0) {
      if (line === "--") current.push(line);
      continue;
    }
    const path = line.slice(0, end).replace(/^\.\//, "");
    current = files.get(path) ?? [];
    files.set(path, current);
    current.push(shorten(line.slice(end + 1), maxLineLength));
  }
  return Array.from(files, ([path, lines]) => ({
    path,
    lines: lines.at(-1) === "--" ? lines.slice(0, -1) : lines,
  })).sort((a, b) => (a.path < b.path ? -1 : 1));
}

/**
 * One line for each match, "path:12:text". When there are too many, every file keeps some of its own, so
 * that the model sees where to look further.
 */
export function showMatches(files: readonly FileMatches[], isComplete: boolean): string {
  const counts = files.map((file) => file.lines.length);
  const total = counts.reduce((sum, count) => sum + count, 0);
  const sumWith = (most: number) => counts.reduce((sum, count) => sum + Math.min(count, most), 0);
  let perFile = 1;
  while (perFile < maxShownLines && sumWith(perFile + 1) <= maxShownLines) perFile++;

  const shown: string[] = [];
  let characters = 0;
  for (const { path, lines } of files) {
    for (const line of lines.slice(0, perFile)) {
      const text = line.replace(/^(\d+)([:-])/, (_, number, mark) => `${path}${mark}${number}${mark}`);
      characters += text.length + 1;
      if (shown.length < maxShownLines && characters <= maxShownCharacters) shown.push(text);
    }
  }
  if (shown.length === total && isComplete) return shown.join("\n");
  const all = `${isComplete ? "" : "more than "}${countOf(total, "line")} in ${countOf(files.length, "file")}`;
  const advice = "Narrow the search with path, glob or a longer pattern.";
  return `${shown.join("\n")}\n\n[Showing ${shown.length} of ${all}. ${advice}]`;
}

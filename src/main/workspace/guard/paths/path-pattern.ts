import { resolve, sep } from "node:path";

/** Marks a part of a path that only the shell can expand. No file name can contain it. */
export const unknown = "\0";

const wildcards = /[*?[\]\0]+/;

export const hasWildcard = (path: string): boolean => wildcards.test(path);

/** Whether the folder, or something in it, could be what the pattern finds. */
export function couldLieIn(folder: string, pattern: string): boolean {
  const names = resolve(pattern).split(sep);
  const wanted = folder.split(sep);
  return names.length >= wanted.length && wanted.every((name, index) => couldBe(name, names[index] ?? ""));
}

/** Compares only the start and the end, so it errs towards a match. */
export function couldBe(name: string, pattern: string): boolean {
  const parts = pattern.split(wildcards);
  if (parts.length === 1) return name === pattern;
  // Wildcards find a hidden name only when its dot is written.
  if (name.startsWith(".") && /^[*?[]/.test(pattern)) return false;
  return name.startsWith(parts[0] ?? "") && name.endsWith(parts.at(-1) ?? "");
}

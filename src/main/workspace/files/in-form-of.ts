import { isUtf8 } from "node:buffer";

const byteOrderMark = "\ufeff";

/** Gives the text the byte order mark and line endings of the file that it replaces. */
export function inFormOf(old: Buffer, text: string): string {
  if (!isUtf8(old)) return text;
  const oldText = old.toString();
  const hasMark = oldText.startsWith(byteOrderMark) && !text.startsWith(byteOrderMark);
  const result = withLineEndingsOf(oldText, text);
  return hasMark ? byteOrderMark + result : result;
}

/**
 * The editor normalises line endings, also in a file that mixes them. Unchanged lines get their old ending
 * back, and new lines that of the line they replace.
 */
function withLineEndingsOf(old: string, text: string): string {
  if (!old.includes("\r") && !text.includes("\r")) return text;
  const before = splitLines(old.replace(byteOrderMark, ""));
  const lines = splitLines(text);
  const endings = endingsOf(lines);
  const usual = mostCommon(endingsOf(before));
  // The old file has no line endings to copy, or the new text mixes them deliberately.
  if (usual === undefined || new Set(endings).size !== 1) return text;

  const isSame = (index: number, oldIndex: number) =>
    lines[index] !== undefined && lines[index]?.text === before[oldIndex]?.text;
  const shorter = Math.min(lines.length, before.length);
  const shift = before.length - lines.length;
  let start = 0;
  while (start < shorter && isSame(start, start)) start++;
  let end = lines.length;
  while (end > start && end + shift > start && isSame(end - 1, end - 1 + shift)) end--;
  return lines
    .map((line, index) => {
      if (line.ending === "") return line.text;
      const oldIndex = index < end ? index : index + shift;
      const takesPlace = index >= end || index < end + shift;
      return line.text + ((takesPlace && before[oldIndex]?.ending) || usual);
    })
    .join("");
}

interface Line {
  readonly text: string;
  /** Empty at the end of a file that does not end with a line break. */
  readonly ending: string;
}

function splitLines(text: string): readonly Line[] {
  const parts = text.split(/(\r\n|\r|\n)/);
  return Array.from({ length: (parts.length + 1) / 2 }, (_, index) => ({
    text: parts[index * 2] ?? "",
    ending: parts[index * 2 + 1] ?? "",
  }));
}

const endingsOf = (lines: readonly Line[]) => lines.map(({ ending }) => ending).filter(Boolean);

function mostCommon(values: readonly string[]): string | undefined {
  const counts = new Map<string, number>();
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1);
  return [...counts].sort(([, one], [, other]) => other - one)[0]?.[0];
}

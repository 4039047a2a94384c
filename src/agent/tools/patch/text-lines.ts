import type { PlacedHunk } from "./place-hunks.ts";

/** A line with its own ending, so that lines which nobody touches stay as they are, byte for byte. */
export interface TextLine {
  readonly text: string;
  readonly ending: string;
}

export function splitLines(text: string): readonly TextLine[] {
  const lines = text.split("\n").map((line) => {
    const hasReturn = line.endsWith("\r");
    return { text: hasReturn ? line.slice(0, -1) : line, ending: hasReturn ? "\r\n" : "\n" };
  });
  const last = text.slice(text.lastIndexOf("\n") + 1);
  return last === "" ? lines.slice(0, -1) : lines.with(-1, { text: last, ending: "" });
}

const joinLines = (lines: readonly TextLine[]) => lines.map((line) => line.text + line.ending).join("");

/** The line ending that most lines have. */
export function dominantLineEnding(lines: readonly TextLine[]): string {
  const withReturn = lines.filter((line) => line.ending === "\r\n").length;
  return withReturn > lines.length / 2 ? "\r\n" : "\n";
}

export interface ChangedText {
  readonly text: string;
  /** First and last line of each change, as the new text counts them from 1. */
  readonly ranges: readonly (readonly [first: number, last: number])[];
}

export function applyHunks(text: string, hunks: readonly PlacedHunk[]): ChangedText {
  const old = splitLines(text);
  const ending = dominantLineEnding(old);
  const pieces: (readonly TextLine[])[] = [];
  const ranges: [number, number][] = [];
  let next = 0;
  let count = 0;
  const append = (lines: readonly TextLine[]) => {
    pieces.push(lines);
    count += lines.length;
  };
  for (const hunk of hunks) {
    append(old.slice(next, hunk.start));
    next = hunk.start;
    let first: number | undefined;
    let last = 0;
    for (const line of hunk.lines) {
      if (line.kind !== "context") first ??= count + 1;
      if (line.kind === "add") append([{ text: hunk.indent(line.text), ending }]);
      else {
        if (line.kind === "context") append(old.slice(next, next + 1));
        next++;
      }
      if (line.kind !== "context") last = count;
    }
    if (first !== undefined) ranges.push([first, Math.max(first, last)]);
  }
  append(old.slice(next));
  return { text: joinLines(withSameEnd(pieces.flat(), old, ending)), ranges };
}

/** A file ends with a line break after a change if, and only if, it did before. */
function withSameEnd(lines: readonly TextLine[], old: readonly TextLine[], ending: string) {
  const hadNoBreak = old.at(-1)?.ending === "";
  return lines.map((line, index) => {
    if (hadNoBreak && index === lines.length - 1) return { ...line, ending: "" };
    return line.ending === "" ? { ...line, ending } : line;
  });
}

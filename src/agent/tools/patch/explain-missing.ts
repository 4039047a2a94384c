/*
 * Builds the answer for a hunk that could not be placed. It tries the explanations from the most
 * exact to the vaguest: the old lines stand somewhere else, the new lines are there already, or
 * some place in the file comes closest. That place is found by votes of equal lines and, only
 * without any vote, by likeness of words. Indexes count from 0 inside and are told as line numbers
 * from 1.
 */
import { shorten } from "../cut-text.ts";
import type { ComparableLines } from "./compare-lines.ts";
import type { Hunk } from "./parse-patch.ts";

const maxShownLines = 12;
const maxLineLength = 200;
/** Comparing word by word takes too long for more. */
const maxComparedLines = 20_000;

/** Explains why a hunk fits nowhere: it is already applied, it is elsewhere, or which lines differ. */
export function explainMissing(file: ComparableLines, hunk: Hunk): string {
  const old = hunk.lines.filter((line) => line.kind !== "add").map((line) => line.text);
  const result = hunk.lines.filter((line) => line.kind !== "remove").map((line) => line.text);
  const elsewhere = file.find(old);
  if (elsewhere) {
    const numbers = elsewhere.starts.slice(0, 10).map((start) => start + 1);
    return `The lines stand at line ${numbers.join(", ")}, which is not below "@@ ${hunk.anchors.join(" / ")}".`;
  }
  // A hunk that adds nothing is not checked: its result is only context, which can be present
  // without the change.
  const done = hunk.lines.some((line) => line.kind === "add") ? file.find(result) : undefined;
  if (done?.starts.length === 1) {
    return `The file already reads as it would after the change, at line ${(done.starts[0] ?? 0) + 1}.`;
  }
  return describeNearest(file.lines, old);
}

/** The place that has most of the wanted lines, with what differs there. */
function describeNearest(lines: readonly string[], wanted: readonly string[]): string {
  if (lines.length === 0) return "The file is empty.";
  const start = nearestStart(lines, wanted);
  if (start === undefined) {
    const sample = wanted.find((line) => /\w/.test(line)) ?? wanted[0] ?? "";
    return `Nothing in the file resembles the line "${shorten(sample.trim(), maxLineLength)}". Read the file again.`;
  }
  const rows = wanted.map((line, index) => {
    const real = lines[start + index];
    if (real === undefined) return `(the file ends here)\t← expected: ${shorten(line, maxLineLength)}`;
    const number = `${start + index + 1}\t${shorten(real, maxLineLength)}`;
    return real.trim() === line.trim() ? number : `${number}\t← expected: ${shorten(line, maxLineLength)}`;
  });
  const firstDifference = Math.max(
    0,
    rows.findIndex((row) => row.includes("\t← expected: ")),
  );
  // Shows up to three rows before the first difference but keeps the window full: of 30 rows with
  // the difference at index 28, `from` is 18, not 25.
  const from = Math.max(0, Math.min(firstDifference - 3, rows.length - maxShownLines));
  return `The lines are not in the file. The nearest place:\n${rows.slice(from, from + maxShownLines).join("\n")}`;
}

/** Every wanted line votes for the places where it would stand if the others fitted, too. */
function nearestStart(lines: readonly string[], wanted: readonly string[]): number | undefined {
  const positions = new Map(wanted.map((line) => [line.trim(), [] as number[]]));
  for (const [index, line] of lines.entries()) positions.get(line.trim())?.push(index);
  const votes = new Map<number, number>();
  for (const [index, line] of wanted.entries()) {
    const text = line.trim();
    const places = /\w/.test(text) ? (positions.get(text) ?? []) : [];
    for (const place of places.slice(0, 100)) {
      // The wanted line at index 2, found at index 9, votes for start 7. Long lines weigh more, up
      // to 40 characters.
      const start = Math.max(0, place - index);
      votes.set(start, (votes.get(start) ?? 0) + Math.min(text.length, 40));
    }
  }
  const best = [...votes].sort(([, a], [, b]) => b - a)[0];
  return best ? best[0] : mostSimilarStart(lines, wanted);
}

function mostSimilarStart(lines: readonly string[], wanted: readonly string[]): number | undefined {
  if (lines.length > maxComparedLines) return undefined;
  const sought = wanted.reduce((a, b) => (b.trim().length > a.trim().length ? b : a), "");
  // A line must score above 0.5 to count at all; otherwise the index stays -1 and no place is
  // returned.
  let best = { index: -1, share: 0.5 };
  for (const [index, line] of lines.entries()) {
    const share = wordLikeness(line, sought);
    if (share > best.share) best = { index, share };
  }
  return best.index < 0 ? undefined : Math.max(0, best.index - wanted.indexOf(sought));
}

/** The share of words that two lines have in common, from 0 to 1. */
export function wordLikeness(one: string, other: string): number {
  const [first, second] = [wordsOf(one), wordsOf(other)];
  const common = [...first].filter((word) => second.has(word)).length;
  // "a b c" and "a b d" give 2 * 2 / 6, about 0.67. Two lines without words give 0, as the divisor
  // becomes 1.
  return (2 * common) / (first.size + second.size || 1);
}

/**
 * Without a word `match` gives null, from which `Set` makes an empty set.
 */
const wordsOf = (line: string) => new Set(line.slice(0, 1_000).match(/\w+/g));

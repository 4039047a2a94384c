import { ComparableLines } from "./compare-lines.ts";
import { explainMissing, wordLikeness } from "./explain-missing.ts";
import type { Hunk, HunkLine } from "./parse-patch.ts";

export interface PlacedHunk {
  /** Index of the first line that the hunk names. */
  readonly start: number;
  readonly lines: readonly HunkLine[];
  readonly indent: (line: string) => string;
  /** How the place was found, if the match was not exact. */
  readonly note?: string;
}

/** Context lines at the edges of a hunk that may have changed in the meantime. */
const maxChangedEdge = 3;

/**
 * Finds the place of every hunk of one file. A hunk that fits several places is never put into one of
 * them by chance: the order of the hunks, an anchor or a line number must decide, else it is a problem.
 */
export function placeHunks(fileLines: readonly string[], hunks: readonly Hunk[]): readonly PlacedHunk[] {
  const file = new ComparableLines(fileLines);
  const problems: string[] = [];
  const options = hunks.map((hunk, index) => {
    const found = optionsFor(file, hunk);
    if (typeof found !== "string") return found;
    problems.push(hunks.length > 1 ? `Change ${index + 1} of ${hunks.length}: ${found}` : found);
    return [];
  });
  if (problems.length > 0) throw new Error(problems.join("\n\n"));
  return chooseInOrder(options, hunks);
}

function optionsFor(file: ComparableLines, hunk: Hunk): readonly PlacedHunk[] | string {
  const wanted = oldLines(hunk.lines);
  const anchors = findAnchors(file.lines, hunk.anchors);
  if (typeof anchors === "string") return anchors;
  if (wanted.length === 0) return placesForNewLines(file.lines, hunk, anchors);

  const accept = (start: number) =>
    (hunk.anchors.length === 0 || anchors.some((anchor) => anchor <= start)) &&
    (!hunk.isAtEnd || start + wanted.length === file.lines.length);
  const found = findOld(file, hunk.lines, accept) ?? (hunk.isAtEnd ? findOld(file, hunk.lines) : undefined);
  if (found) {
    const starts = hunk.anchors.length > 0 ? firstBelowEach(anchors, found.starts) : found.starts;
    return starts.map((start) => ({ start, lines: hunk.lines, indent: found.indentAt(start) }));
  }
  return placeWithChangedEdge(file, hunk, accept) ?? explainMissing(file, hunk);
}

const oldLines = (lines: readonly HunkLine[]) =>
  lines.filter((line) => line.kind !== "add").map((line) => line.text);

function findOld(file: ComparableLines, lines: readonly HunkLine[], accept?: (start: number) => boolean) {
  const old = lines.filter((line) => line.kind !== "add");
  return file.find(
    oldLines(old),
    accept,
    old.map((line) => line.unshortened),
  );
}

/** Lines that match the last anchor and follow matches of the anchors before it. */
function findAnchors(lines: readonly string[], anchors: readonly string[]): readonly number[] | string {
  let from = 0;
  let matches: readonly number[] = [];
  for (const anchor of anchors) {
    const tests = [
      (line: string) => line.trim() === anchor,
      (line: string) => line.trim().startsWith(anchor),
      (line: string) => line.includes(anchor),
    ];
    const below = tests.map((test) => indexesWhere(lines, test).filter((index) => index >= from));
    matches = below.find((found) => found.length > 0) ?? [];
    if (matches[0] === undefined) return `The file has no line "${anchor}", which stands after "@@".`;
    from = matches[0];
  }
  return matches;
}

const indexesWhere = (lines: readonly string[], test: (line: string) => boolean) =>
  lines.flatMap((line, index) => (test(line) ? [index] : []));

/** An anchor means the first place below it. */
function firstBelowEach(anchors: readonly number[], starts: readonly number[]): readonly number[] {
  const first = anchors.map((anchor) => starts.find((start) => start >= anchor));
  return [...new Set(first)].filter((start) => start !== undefined);
}

function placesForNewLines(
  lines: readonly string[],
  hunk: Hunk,
  anchors: readonly number[],
): readonly PlacedHunk[] {
  const indent = (line: string) => line;
  if (anchors.length > 0) return anchors.map((anchor) => ({ start: anchor + 1, lines: hunk.lines, indent }));
  if (hunk.nearLine !== undefined) {
    const start = Math.min(hunk.nearLine, lines.length);
    return [
      { start, lines: hunk.lines, indent, note: `new lines without context went in after line ${start}` },
    ];
  }
  const note = lines.length > 0 ? "new lines without context went to the end of the file" : undefined;
  return [{ start: lines.length, lines: hunk.lines, indent, ...(note && { note }) }];
}

/** Somebody may have changed a line beside the place: enough of the others must still fit, in one place only. */
function placeWithChangedEdge(
  file: ComparableLines,
  hunk: Hunk,
  accept: (start: number) => boolean,
): readonly PlacedHunk[] | undefined {
  const head = Math.min(
    maxChangedEdge,
    hunk.lines.findIndex((line) => line.kind !== "context"),
  );
  const tail = Math.min(
    maxChangedEdge,
    hunk.lines.length - 1 - hunk.lines.findLastIndex((line) => line.kind !== "context"),
  );
  const cuts = Array.from({ length: (head + 1) * (tail + 1) }, (_, index) => ({
    head: index % (head + 1),
    tail: Math.floor(index / (head + 1)),
  })).sort((a, b) => a.head + a.tail - (b.head + b.tail));
  for (const cut of cuts.slice(1)) {
    const lines = hunk.lines.slice(cut.head, hunk.lines.length - cut.tail);
    if (!isDistinctive(lines)) continue;
    const found = findOld(file, lines, accept);
    const [start, ...others] = found?.starts ?? [];
    if (!found || start === undefined) continue;
    if (others.length > 0 || !isEditedInPlace(file.lines, oldLines(hunk.lines), start - cut.head))
      return undefined;
    const note = `the lines around line ${start + 1} had changed; check the result`;
    return [{ start, lines, indent: found.indentAt(start), note }];
  }
  return undefined;
}

/**
 * Whether each differing line was edited in place. A line with no resemblance there was omitted or invented,
 * and one that appears elsewhere in the file points to another place.
 */
function isEditedInPlace(file: readonly string[], wanted: readonly string[], start: number): boolean {
  return wanted.every((line, index) => {
    const [written, real] = [line.trim(), file[start + index]?.trim()];
    if (written === real) return true;
    return (
      real !== undefined &&
      wordLikeness(written, real) >= 0.5 &&
      !file.some((other) => other.trim() === written)
    );
  });
}

/** A lone "return" says nothing about its place. */
const isDistinctive = (lines: readonly HunkLine[]) =>
  oldLines(lines).join("").replace(/\W/g, "").length >= 10;

/**
 * Hunks follow each other as their places do. Taking the first possible place for each from the top, and
 * the last possible from the bottom, gives the same answer exactly when there is only one.
 */
function chooseInOrder(
  options: readonly (readonly PlacedHunk[])[],
  hunks: readonly Hunk[],
): readonly PlacedHunk[] {
  const first = fromTop(options);
  const last = fromBottom(options);
  if (first && last) {
    const unclear = first.findIndex((place, index) => place.start !== last[index]?.start);
    if (unclear < 0) return first;
    const nearest = nearestToNamedLine(options[unclear] ?? [], hunks[unclear]?.nearLine);
    if (nearest) return chooseInOrder(options.with(unclear, [nearest]), hunks);
    throw new Error(explainSeveral(options[unclear] ?? [], unclear, hunks.length));
  }
  const several = options.findIndex((places) => places.length > 1);
  if (several >= 0) throw new Error(explainSeveral(options[several] ?? [], several, hunks.length));
  const sorted = options.flat().sort((a, b) => a.start - b.start);
  const overlap = sorted.find((place, index) => place.start < endOf(sorted[index - 1]));
  if (overlap) {
    throw new Error(`Two changes overlap at line ${overlap.start + 1}. Write them as one change.`);
  }
  return sorted;
}

function fromTop(options: readonly (readonly PlacedHunk[])[]): readonly PlacedHunk[] | undefined {
  const chosen: PlacedHunk[] = [];
  for (const places of options) {
    const place = places.find(({ start }) => start >= endOf(chosen.at(-1)));
    if (!place) return undefined;
    chosen.push(place);
  }
  return chosen;
}

function fromBottom(options: readonly (readonly PlacedHunk[])[]): readonly PlacedHunk[] | undefined {
  const chosen: PlacedHunk[] = [];
  for (const places of options.toReversed()) {
    const limit = chosen[0]?.start ?? Number.POSITIVE_INFINITY;
    const place = places.findLast((candidate) => endOf(candidate) <= limit);
    if (!place) return undefined;
    chosen.unshift(place);
  }
  return chosen;
}

const endOf = (place: PlacedHunk | undefined) => (place ? place.start + oldLines(place.lines).length : 0);

function nearestToNamedLine(
  places: readonly PlacedHunk[],
  nearLine: number | undefined,
): PlacedHunk | undefined {
  if (nearLine === undefined) return undefined;
  const distance = (place: PlacedHunk) => Math.abs(place.start + 1 - nearLine);
  const [nearest, next] = places.toSorted((a, b) => distance(a) - distance(b));
  if (!nearest || (next && distance(next) === distance(nearest))) return undefined;
  return { ...nearest, note: `of several places that fit, line ${nearest.start + 1} was the nearest` };
}

function explainSeveral(places: readonly PlacedHunk[], index: number, count: number): string {
  const numbers = places.map(({ start }) => start + 1);
  const shown = numbers.slice(0, 20).join(", ") + (numbers.length > 20 ? ", …" : "");
  const which = count > 1 ? `Change ${index + 1} of ${count}` : "The change";
  return `${which} fits ${numbers.length} places, at lines ${shown}. Repeat more of the lines around the right one.`;
}

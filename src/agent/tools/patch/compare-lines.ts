/**
 * Models repeat the lines of a file almost exactly: they lose blanks at line ends, shift the
 * indentation, or write plain quotes for curly ones. Each level forgives more than the one before.
 */
const levels = [
  (line: string) => line,
  (line: string) => line.trimEnd(),
  (line: string) => plainPunctuation(line).trim(),
] as const;

export interface FoundLines {
  /** Indexes of the first line of each place. */
  readonly starts: readonly number[];
  /** Gives new lines the indentation that the file has at a place. */
  readonly indentAt: (start: number) => (line: string) => string;
}

/** The lines of a file, prepared for many searches. */
export class ComparableLines {
  readonly lines: readonly string[];
  private readonly forms: (readonly string[])[] = [];

  constructor(lines: readonly string[]) {
    this.lines = lines;
  }

  /**
   * Returns the places where the wanted lines appear consecutively, at the strictest level that has any.
   * `alternatives` are other readings of single lines, tried before any indentation is shifted.
   */
  find(
    wanted: readonly string[],
    accept: (start: number) => boolean = () => true,
    alternatives: readonly (string | undefined)[] = [],
  ): FoundLines | undefined {
    for (const [level, normalize] of levels.entries()) {
      this.forms[level] ??= this.lines.map(normalize);
      const form = this.forms[level];
      const sought = wanted.map(normalize);
      let starts = findSequence(form, sought).filter(accept);
      if (level === 1 && starts.length === 0) {
        starts = findSequence(
          form,
          sought,
          alternatives.map((line) => line?.trimEnd()),
        ).filter(accept);
      }
      if (level < 2 && starts.length > 0) return { starts, indentAt: () => (line) => line };
      const indents = new Map(starts.map((start) => [start, this.indentation(wanted, start)]));
      const consistent = starts.filter((start) => indents.get(start));
      if (consistent.length > 0) {
        return { starts: consistent, indentAt: (start) => indents.get(start) ?? ((line) => line) };
      }
    }
    return undefined;
  }

  private indentation(wanted: readonly string[], start: number) {
    const real = this.lines.slice(start, start + wanted.length);
    // A shift by an odd number of blanks means that marks were left out, and then new lines need another shift.
    const first = wanted.findIndex((line) => line.trim());
    const [written, found] = [indentOf(wanted[first] ?? ""), indentOf(real[first] ?? "")];
    const isOddShift = !`${written}${found}`.includes("\t") && (written.length + found.length) % 2 === 1;
    return isOddShift ? undefined : indentationChange(wanted, real);
  }
}

function findSequence(
  lines: readonly string[],
  sought: readonly string[],
  alternatives: readonly (string | undefined)[] = [],
): readonly number[] {
  const starts: number[] = [];
  for (let start = 0; start + sought.length <= lines.length; start++) {
    const fits = (line: string, index: number) =>
      lines[start + index] === line || lines[start + index] === alternatives[index];
    if (sought.every(fits)) starts.push(start);
  }
  return starts;
}

/**
 * How the file indents what the model wrote: further in, further out, or with another unit (tabs for
 * blanks). Undefined when the lines differ in no regular way, since new lines could then only be guessed.
 */
function indentationChange(
  written: readonly string[],
  real: readonly string[],
): ((line: string) => string) | undefined {
  const pairs = written
    .map((line, index) => ({ line, written: indentOf(line), real: indentOf(real[index] ?? "") }))
    .filter(({ line }) => line.trim());
  const [first] = pairs;
  if (!first) return (line) => line;

  const added = first.real.slice(0, Math.max(0, first.real.length - first.written.length));
  if (pairs.every((pair) => pair.real === added + pair.written)) {
    return (line) => (line.trim() ? added + line : line);
  }
  const removed = first.written.slice(0, Math.max(0, first.written.length - first.real.length));
  if (pairs.every((pair) => pair.written === removed + pair.real)) {
    return (line) => (line.startsWith(removed) ? line.slice(removed.length) : line.trimStart());
  }
  const deepest = pairs.reduce((a, b) => (b.written.length > a.written.length ? b : a));
  const unit = deepest.real[0] ?? "";
  const scale = deepest.real.length / deepest.written.length;
  const scaled = (indent: string) => unit.repeat(Math.round(indent.length * scale));
  if (!pairs.every((pair) => pair.real === scaled(pair.written))) return undefined;
  return (line) => scaled(indentOf(line)) + line.trimStart();
}

const indentOf = (line: string) => line.slice(0, line.length - line.trimStart().length);

const plainPunctuation = (line: string) =>
  line.replace(/[\u00a0\u2002-\u201f\u202f\u2212\u3000]/g, (character) => {
    if (/[\u2010-\u2015\u2212]/.test(character)) return "-";
    if (/[\u2018-\u201b]/.test(character)) return "'";
    return /[\u201c-\u201f]/.test(character) ? '"' : " ";
  });

const maxLines = 2_000;
const maxCharacters = 48_000;

/** A part of a text, with a note on how to read the rest. */
export function sliceLines(text: string, start = 1, end = Number.POSITIVE_INFINITY): string {
  const lines = text.split("\n");
  if (lines.at(-1) === "") lines.pop();
  const first = Math.max(1, start);
  if (first > 1 && first > lines.length) return `[The file has only ${lines.length} lines.]`;
  const wanted = lines.slice(first - 1, Math.min(end, first + maxLines - 1));
  const window = fitting(wanted);
  const last = first + window.length - 1;
  const shown = window.join("\n").slice(0, maxCharacters);
  if (first === 1 && last === lines.length && shown.length < maxCharacters) return shown;
  const note = `[Showing lines ${first}-${last} of ${lines.length}. Read further with start_line/end_line.]`;
  return `${shown}\n\n${note}`;
}

/** As many whole lines as there is room for, but at least one. */
function fitting(lines: readonly string[]): readonly string[] {
  let length = -1;
  const end = lines.findIndex((line) => {
    length += line.length + 1;
    return length > maxCharacters;
  });
  return end < 0 ? lines : lines.slice(0, Math.max(1, end));
}

export const countOf = (count: number, noun: string) => `${count} ${noun}${count === 1 ? "" : "s"}`;

/** Describes where the changed lines now are, for a model that continues with line numbers. */
export function describeRanges(ranges: readonly (readonly [first: number, last: number])[]): string {
  const texts = ranges
    .slice(0, 50)
    .map(([first, last]) => (first === last ? `${first}` : `${first}-${last}`));
  if (texts.length === 0) return "";
  return `, now at line ${texts.join(", ")}${ranges.length > texts.length ? ", …" : ""}`;
}

/** The offsets of a long list's entries, in page pixels. The last offset is the total height. */
export function offsetsOf(heights: readonly number[]): readonly number[] {
  const offsets = [0];
  for (const height of heights) offsets.push((offsets.at(-1) ?? 0) + height);
  return offsets;
}

/** The first entry that reaches below `position`. */
export function entryAt(offsets: readonly number[], position: number): number {
  let first = 0;
  let last = offsets.length - 1;
  while (first < last) {
    const middle = (first + last) >> 1;
    if ((offsets[middle + 1] ?? Number.POSITIVE_INFINITY) <= position) first = middle + 1;
    else last = middle;
  }
  return first;
}

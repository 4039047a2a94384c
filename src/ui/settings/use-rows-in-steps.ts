import { type RefObject, startTransition, useLayoutEffect, useState } from "react";
import type { SectionEntries } from "./find-entries.ts";

/** So many rows are drawn well within a frame. */
const step = 5;

/**
 * What to draw of the rows that a search has found, so that no letter waits for all of them: what fills the
 * box at once, and a few more with each frame. A search that narrows keeps its rows drawn.
 */
export function useRowsInSteps(
  found: readonly SectionEntries[],
  box: RefObject<HTMLElement | null>,
): readonly SectionEntries[] {
  const total = found.reduce((sum, { entries }) => sum + entries.length, 0);
  const [count, setCount] = useState(step);
  // Else a search that widens again would draw all its rows at once.
  if (count > Math.max(total, step)) setCount(Math.max(total, step));

  useLayoutEffect(() => {
    if (count >= total || !box.current) return;
    const drawMore = () => setCount(count + step);
    if (box.current.scrollHeight <= box.current.clientHeight) return drawMore();
    const frame = requestAnimationFrame(() => startTransition(drawMore));
    return () => cancelAnimationFrame(frame);
  });

  return firstEntries(found, count);
}

function firstEntries(sections: readonly SectionEntries[], count: number): readonly SectionEntries[] {
  let left = count;
  return sections
    .map(({ section, entries }) => {
      const first = entries.slice(0, left);
      left -= first.length;
      return { section, entries: first };
    })
    .filter(({ entries }) => entries.length > 0);
}

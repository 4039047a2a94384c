import { type RefObject, startTransition, useLayoutEffect, useState } from "react";
import type { SectionEntries } from "./find-entries.ts";
import { isSame } from "./preference-edits.ts";

/** This many rows render well within a frame. */
const step = 5;
/** Off-screen rows are rendered once typing has paused for this long. */
const typingPauseMs = 150;

interface Progress {
  /** The ids of all matching rows. */
  readonly ids: readonly string[];
  readonly foundAt: number;
  /** How many of them are drawn. */
  readonly count: number;
}

/**
 * Renders search results incrementally, so that typing stays responsive: enough to fill the box at once, and
 * the rest in small steps once typing pauses. A search that narrows keeps its rendered rows.
 */
export function useRowsInSteps(
  found: readonly SectionEntries[],
  box: RefObject<HTMLElement | null>,
): readonly SectionEntries[] {
  const ids = found.flatMap(({ entries }) => entries.map(({ id }) => id));
  const [last, setProgress] = useState<Progress>({ ids: [], foundAt: 0, count: 0 });
  const progress = isSame(ids, last.ids) ? last : restart(ids, last);
  if (progress !== last) setProgress(progress);

  useLayoutEffect(() => {
    if (progress.count >= progress.ids.length || !box.current) return;
    // From what is drawn: while an earlier step is pending, React would pass its older state to an updater.
    const drawMore = () => setProgress({ ...progress, count: progress.count + step });
    if (box.current.scrollHeight <= box.current.clientHeight) return drawMore();
    const timer = setTimeout(
      () => startTransition(drawMore),
      progress.foundAt + typingPauseMs - performance.now(),
    );
    return () => clearTimeout(timer);
  }, [progress, box]);

  return firstEntries(found, progress.count);
}

/** Starts with as many leading rows as can be drawn without mounting more than one step of new ones. */
function restart(ids: readonly string[], last: Progress): Progress {
  const drawn = new Set(last.ids.slice(0, last.count));
  const tooMany = ids.filter((id) => !drawn.has(id))[step];
  return {
    ids,
    foundAt: performance.now(),
    count: tooMany === undefined ? ids.length : ids.indexOf(tooMany),
  };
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

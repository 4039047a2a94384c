import { useMemo, useState } from "react";
import { isRecord } from "../../../shared/is-record.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

/**
 * Every push of a task carries all its items anew. Those that say the same stay the objects that they
 * were, so that only what has changed renders again.
 */
export function useKnownItems(items: readonly ThreadItem[]): readonly ThreadItem[] {
  const [known] = useState<{ items: readonly ThreadItem[] }>(() => ({ items: [] }));
  return useMemo(() => {
    known.items = keepKnownItems(known.items, items);
    return known.items;
  }, [known, items]);
}

export function keepKnownItems(
  before: readonly ThreadItem[],
  now: readonly ThreadItem[],
): readonly ThreadItem[] {
  let isSame = before.length === now.length;
  const kept = now.map((item, index) => {
    const known = before[index];
    if (known && isSameData(known, item)) return known;
    isSame = false;
    return item;
  });
  return isSame ? before : kept;
}

/** Compares what JSON can hold. A field that is undefined counts as absent. */
function isSameData(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((element, index) => isSameData(element, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  for (const key in a) if (!isSameData(a[key], b[key])) return false;
  for (const key in b) if (!(key in a) && b[key] !== undefined) return false;
  return true;
}

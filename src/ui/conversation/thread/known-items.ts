import { useMemo, useRef } from "react";
import { isRecord } from "../../../shared/is-record.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

export interface KnownItems {
  /** As they came with the last push. */
  readonly pushed: readonly ThreadItem[];
  /** The first objects that said the same. */
  readonly items: readonly ThreadItem[];
}

/**
 * A push may carry all items of a task anew. Those that say the same stay the objects that they were, so
 * that only what has changed renders again.
 */
export function useKnownItems(items: readonly ThreadItem[]): readonly ThreadItem[] {
  const known = useRef<KnownItems>({ pushed: [], items: [] });
  return useMemo(() => {
    known.current = reuseKnownItems(known.current, items);
    return known.current.items;
  }, [items]);
}

export function reuseKnownItems(known: KnownItems, pushed: readonly ThreadItem[]): KnownItems {
  let isSame = known.items.length === pushed.length;
  const items = pushed.map((item, index) => {
    const before = known.items[index];
    if (before && (item === known.pushed[index] || isSameData(before, item))) return before;
    isSame = false;
    return item;
  });
  return { pushed, items: isSame ? known.items : items };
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

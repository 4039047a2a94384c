import { useMemo, useRef } from "react";
import { isRecord } from "../../../shared/is-record.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

export interface KnownItems {
  /** The items of the last push. */
  readonly pushed: readonly ThreadItem[];
  /** The equal objects that were seen first. */
  readonly items: readonly ThreadItem[];
}

/**
 * A push may carry new objects for all of a task's items. Unchanged items keep their previous objects, so
 * that only changed ones render again.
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

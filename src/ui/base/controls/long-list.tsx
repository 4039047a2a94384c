import {
  type KeyboardEventHandler,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import styles from "./long-list.module.css";
import { entryAt, offsetsOf } from "./visible-range.ts";

export interface ListEntry {
  readonly key: string;
  /** In page pixels. */
  readonly height: number;
  /** Such as a heading: it is rendered even when out of view, so that screen readers find it. */
  readonly isAlwaysDrawn?: true;
  /** Called only for rendered entries. */
  draw(): ReactNode;
}

export interface LongListHandle {
  /** Also for an entry that is not in view. */
  focus(key: string): void;
}

/** Entries are rendered one step before they come into view; this is the size of a step. */
const stepPx = 320;
/** A list up to this length is rendered whole, so that screen readers and searches find every entry. */
const shortLength = 150;

/**
 * A virtualised list: renders only the visible entries, plus the focused one, which must survive being
 * scrolled away.
 */
export function LongList({
  entries,
  onKeyDown,
  ref,
}: {
  readonly entries: readonly ListEntry[];
  readonly onKeyDown?: KeyboardEventHandler;
  readonly ref?: Ref<LongListHandle>;
}) {
  const scroller = useRef<HTMLDivElement>(null);
  const [view, setView] = useState({ top: 0, bottom: stepPx });
  const [focusedKey, setFocusedKey] = useState<string>();
  const offsets = useMemo(() => offsetsOf(entries.map(({ height }) => height)), [entries]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const measure = () => {
      const top = Math.floor(element.scrollTop / stepPx) * stepPx;
      const bottom = top + stepPx + element.clientHeight;
      setView((before) => (before.top === top && before.bottom === bottom ? before : { top, bottom }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    element.addEventListener("scroll", measure, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", measure);
    };
  }, []);

  const find = (key: string) =>
    scroller.current?.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"] :is(button, [tabindex])`);
  useImperativeHandle(ref, () => ({
    focus(key) {
      if (!find(key)) flushSync(() => setFocusedKey(key));
      find(key)?.focus();
    },
  }));

  // When the focused entry is removed, such as a task that is archived, the next one gets the focus.
  const focusedIndex = useRef(0);
  useLayoutEffect(() => {
    if (focusedKey === undefined) return;
    const index = entries.findIndex(({ key }) => key === focusedKey);
    if (index >= 0) focusedIndex.current = index;
    else if (document.activeElement === document.body) {
      find(entries[Math.min(focusedIndex.current, entries.length - 1)]?.key ?? "")?.focus();
    }
  });

  const first = entryAt(offsets, view.top - stepPx);
  const last = entryAt(offsets, view.bottom + stepPx);
  const isDrawn = ({ key, isAlwaysDrawn }: ListEntry, index: number) =>
    entries.length <= shortLength || (index >= first && index <= last) || isAlwaysDrawn || key === focusedKey;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys come from the entries
    <div
      ref={scroller}
      className={styles.scroller}
      onKeyDown={onKeyDown}
      onFocus={({ target }) => setFocusedKey(target.closest<HTMLElement>("[data-key]")?.dataset.key)}
      // While another window has the focus, the entry stays the one that gets it back.
      onBlur={({ target }) => target !== document.activeElement && setFocusedKey(undefined)}
    >
      <div className={styles.entries} style={{ height: offsets.at(-1) }}>
        {entries.map(
          (entry, index) =>
            isDrawn(entry, index) && (
              <div
                key={entry.key}
                data-key={entry.key}
                className={styles.entry}
                style={{ top: offsets[index], height: entry.height }}
              >
                {entry.draw()}
              </div>
            ),
        )}
      </div>
    </div>
  );
}

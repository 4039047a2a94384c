import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from "react";
import { createPortal, flushSync } from "react-dom";
import { joinClasses } from "../join-classes.ts";
import { useHeldFocus } from "./held-focus.ts";
import { SearchIcon } from "./icons.tsx";
import styles from "./palette.module.css";
import { useReturnFocus } from "./return-focus.ts";

export interface PaletteProps<Entry> {
  readonly texts: {
    readonly dialog: string;
    readonly search: string;
    readonly placeholder: string;
    readonly list: string;
  };
  readonly query: string;
  onQuery(query: string): void;
  /** Those that fit the query, the best first. */
  readonly entries: readonly Entry[];
  keyOf(entry: Entry): string;
  renderRow(entry: Entry): ReactNode;
  /** Shown in place of the entries when there are none. */
  readonly empty: ReactNode;
  onChoose(entry: Entry): void;
  onClose(): void;
}

/** Finds one thing among many while the person types. */
export function Palette<Entry>(props: PaletteProps<Entry>) {
  const { texts, query, onQuery, entries, keyOf, renderRow, empty, onChoose, onClose } = props;
  // By its key, so that Enter runs what the person sees even if the list has just changed.
  const [activeKey, setActiveKey] = useState<string>();
  const active = Math.max(
    0,
    entries.findIndex((entry) => keyOf(entry) === activeKey),
  );
  const setActive = (index: number) => {
    const entry = entries[index];
    setActiveKey(entry && keyOf(entry));
  };
  const list = useRef<HTMLDivElement>(null);
  const id = useId();

  const backdrop = useRef<HTMLDivElement>(null);
  useReturnFocus();
  useHeldFocus(backdrop);
  useEffect(() => {
    list.current?.children[active]?.scrollIntoView({ block: "nearest" });
  }, [active]);

  const choose = (entry: Entry | undefined) => {
    if (entry === undefined) return;
    // A dialog that the entry opens will return the focus to wherever it is now.
    flushSync(onClose);
    onChoose(entry);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "ArrowDown") setActive(Math.max(0, Math.min(active + 1, entries.length - 1)));
    else if (event.key === "ArrowUp") setActive(Math.max(0, active - 1));
    else if (event.key === "Enter") choose(entries[active]);
    else if (event.key === "Escape") onClose();
    // The focus stays in the field, since what is behind the palette is hard to see.
    else if (event.key !== "Tab") return;
    event.preventDefault();
    event.stopPropagation();
  };

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop only repeats what Escape does
    <div
      ref={backdrop}
      className={joinClasses("modal-backdrop", styles.backdrop)}
      onMouseDown={(event) => event.target === event.currentTarget && onClose()}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-label={texts.dialog}
        className={joinClasses("palette", styles.palette)}
      >
        <div className={styles.search}>
          <SearchIcon />
          <input
            // biome-ignore lint/a11y/noAutofocus: the palette is opened to type into it
            autoFocus
            value={query}
            spellCheck={false}
            role="combobox"
            aria-expanded="true"
            aria-controls={id}
            aria-activedescendant={`${id}-${active}`}
            aria-label={texts.search}
            placeholder={texts.placeholder}
            onChange={(event) => {
              onQuery(event.currentTarget.value);
              setActiveKey(undefined);
            }}
            onKeyDown={onKeyDown}
          />
        </div>
        <div
          ref={list}
          id={id}
          role="listbox"
          tabIndex={-1}
          aria-label={texts.list}
          className={styles.list}
          // The field keeps the focus, and with it the keys.
          onMouseDown={(event) => event.preventDefault()}
        >
          {entries.map((entry, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the field holds the focus and takes the keys
            <div
              key={keyOf(entry)}
              id={`${id}-${index}`}
              role="option"
              aria-selected={index === active}
              className={joinClasses(styles.row, index === active && styles.active)}
              onPointerMove={() => index !== active && setActive(index)}
              onClick={() => choose(entry)}
            >
              {renderRow(entry)}
            </div>
          ))}
          {entries.length === 0 && <div className={styles.empty}>{empty}</div>}
        </div>
      </div>
    </div>,
    document.body,
  );
}

/*
 * Draws the search field with its match counter and buttons, and turns key presses into calls to
 * its owner. It holds no search state: the query, the position and the count come in as props, and
 * each change goes out through a callback. What it does manage is the focus, which it takes when
 * it appears and gives back when it goes.
 */
import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { IconButton } from "../../base/controls/button.tsx";
import { CloseIcon, SearchIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./thread-bars.module.css";

export interface FindBarProps {
  readonly query: string;
  /** Of the active match, from 1. */
  readonly position: number;
  readonly count: number;
  readonly onQuery: (query: string) => void;
  readonly onMove: (step: 1 | -1) => void;
  readonly onClose: () => void;
}

export function FindBar({ query, position, count, onQuery, onMove, onClose }: FindBarProps) {
  const { t } = useLocale();
  const bar = useRef<HTMLElement>(null);
  const field = useRef<HTMLInputElement>(null);
  // A layout effect, because its cleanup runs while the bar is still in the document; after the
  // removal, the focus could no longer be found inside it.
  useLayoutEffect(() => {
    const element = bar.current;
    const before = document.activeElement;
    const frame = requestAnimationFrame(() => field.current?.focus());
    return () => {
      cancelAnimationFrame(frame);
      // Gives the focus back only if it is still in the bar, so that a person who has clicked
      // elsewhere isn't pulled away.
      if (element?.contains(document.activeElement) && before instanceof HTMLElement) before.focus();
    };
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it and must neither move nor
    // close.
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Escape") {
      event.preventDefault();
      onClose();
    } else if (event.key === "Enter" && count > 0) {
      event.preventDefault();
      // Passes on a direction alone; which match comes next, also at either end, is up to the
      // owner.
      onMove(event.shiftKey ? -1 : 1);
    }
  };
  return (
    <search ref={bar} className={styles.find}>
      <SearchIcon size={14} />
      <input
        ref={field}
        data-find-in-chat=""
        value={query}
        placeholder={t("panel.thread.searchPlaceholder")}
        aria-label={t("panel.thread.searchAria")}
        spellCheck={false}
        onChange={(event) => onQuery(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {query.trim() !== "" && (
        <span role="status" className={styles.count}>
          {count > 0 ? `${position} / ${count}` : t("panel.thread.zeroResults")}
        </span>
      )}
      <IconButton
        isSmall
        label={t("panel.thread.prevMatchAria")}
        hint={t("panel.thread.prevMatchTitle")}
        disabled={count === 0}
        onClick={() => onMove(-1)}
      >
        ↑
      </IconButton>
      <IconButton
        isSmall
        label={t("panel.thread.nextMatchAria")}
        hint={t("panel.thread.nextMatchTitle")}
        disabled={count === 0}
        onClick={() => onMove(1)}
      >
        ↓
      </IconButton>
      <IconButton
        isSmall
        label={t("panel.thread.closeSearchAria")}
        hint={t("panel.thread.closeEscTitle")}
        onClick={onClose}
      >
        <CloseIcon size={13} />
      </IconButton>
    </search>
  );
}

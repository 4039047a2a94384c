/*
 * Draws the strip of open tabs with its buttons for a new tab and for the list of all tabs. The
 * parent owns the tabs and the active key; clicks, keys and drags end in its callbacks, and the
 * new state comes back as props. The bar itself keeps only the drag under way and whether tabs are
 * hidden at either end. Key and drag events are caught on the strip, which finds their tab through
 * the key in its data attribute.
 */
import {
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { IconButton } from "../../base/controls/button.tsx";
import { ChevronDownIcon, CloseIcon, PinIcon, PlusIcon } from "../../base/controls/icons.tsx";
import { Dot, Tag } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useCurrentKeys } from "../../base/state/use-with-shortcut.ts";
import { shortenPathTitle } from "./shorten-path-title.ts";
import styles from "./tab-bar.module.css";

/**
 * Compared by reference when deciding whether to draw a tab again, so a changed tab must arrive as
 * a new object.
 */
export interface TabDisplay {
  readonly key: string;
  readonly title: string;
  /** When it differs from the title. */
  readonly tooltip?: string;
  readonly icon: ReactNode;
  readonly pinned?: boolean;
  readonly tag?: string;
  readonly dirty?: boolean;
  readonly status?: "running" | "waiting" | "done";
}

export interface TabBarProps {
  readonly tabs: readonly TabDisplay[];
  readonly activeKey: string;
  onActivate(key: string): void;
  onClose(key: string): void;
  onNew(): void;
  /**
   * The last argument tells the side of the target tab in reading order, not left or right on the
   * screen.
   */
  onMove(fromKey: string, toKey: string, after: boolean): void;
  onContextMenu(key: string, x: number, y: number): void;
  onShowAll(x: number, y: number): void;
}

/**
 * The target fields stay absent until the pointer has been over another tab.
 */
interface Drag {
  readonly key: string;
  readonly over?: string;
  readonly after?: boolean;
}

/**
 * A type of its own tells a dragged tab from dragged files or text.
 */
const dragType = "application/x-orvane-tab";

export function TabBar(props: TabBarProps) {
  const { tabs, activeKey, onActivate, onNew, onMove, onShowAll } = props;
  const { t, dir } = useLocale();
  const newHint = useCurrentKeys(t("wb.tabBar.newTabShortcut"));
  const strip = useRef<HTMLDivElement>(null);
  const overflow = useOverflow(strip, tabs.length);
  const [drag, setDrag] = useState<Drag>();

  // No selector can name the key of a file's tab, which holds a NUL.
  const findTab = (key: string) =>
    [...(strip.current?.querySelectorAll<HTMLElement>("[data-key]") ?? [])].find(
      ({ dataset }) => dataset.key === key,
    );

  // Watched by the effect below, so a tab that changes place without changing its key is scrolled
  // into view again.
  const activeIndex = tabs.findIndex(({ key }) => key === activeKey);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new tab moves the active one, and so does pinning it
  useLayoutEffect(() => {
    findTab(activeKey)?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [activeKey, activeIndex, tabs.length]);

  // Keys and drags are handled here and not in each tab: an unchanged tab is not rendered again, and would
  // have stale handlers.
  const onKeyDown = (event: KeyboardEvent) => {
    const key = tabOf(event)?.dataset.key;
    const index = tabs.findIndex((tab) => tab.key === key);
    // In a right-to-left layout the next tab lies to the left, so the arrows swap.
    const forward = dir === "ltr" ? "ArrowRight" : "ArrowLeft";
    const back = dir === "ltr" ? "ArrowLeft" : "ArrowRight";
    const targets: Record<string, number> = {
      [forward]: index + 1,
      [back]: index - 1,
      Home: 0,
      End: tabs.length - 1,
    };
    // Undefined for other keys and past the ends: with three tabs, forward from index 2 looks up 3
    // and finds nothing, so the focus does not wrap around.
    const target = tabs[targets[event.key] ?? -1];
    // Stands before the check for a target, since Delete has none.
    if (key && event.key === "Delete") {
      props.onClose(key);
      // Otherwise the message box gets the focus, and the next press deletes there.
      requestAnimationFrame(() => strip.current?.querySelector<HTMLElement>("[aria-selected=true]")?.focus());
      return;
    }
    if (!key || !target) return;
    // With Alt the tab moves beyond its target: from index 1 forward, the target is 2 and the tab
    // goes after it; back, the target is 0 and the tab goes before it.
    event.preventDefault();
    // The keyboard equivalent of dragging.
    if (event.altKey) return onMove(key, target.key, tabs.indexOf(target) > index);
    onActivate(target.key);
    // Waits a frame so that the activation can be drawn first, then looks the tab up afresh.
    requestAnimationFrame(() => findTab(target.key)?.querySelector("button")?.focus());
  };

  const onDragStart = (event: DragEvent) => {
    const key = tabOf(event)?.dataset.key;
    if (!key) return;
    event.dataTransfer.setData(dragType, key);
    event.dataTransfer.effectAllowed = "move";
    setDrag({ key });
  };

  const onDragOver = (event: DragEvent) => {
    const tab = tabOf(event);
    const key = tab?.dataset.key;
    // Returning without preventing the default makes the browser refuse the drop: for drags not
    // begun in this bar, for gaps between tabs and for the dragged tab itself.
    if (!drag || !key || key === drag.key || !event.dataTransfer.types.includes(dragType)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "move";
    const { left, width } = tab.getBoundingClientRect();
    // The comparison with the direction flips the side for right-to-left. For a tab at 100 that is
    // 80 wide the middle is 140: a pointer at 150 means after in left-to-right, and before
    // otherwise.
    const after = event.clientX > left + width / 2 === (dir === "ltr");
    // This event fires over and over while the pointer hovers; the state is set only when the tab
    // or side changes.
    if (drag.over !== key || drag.after !== after) setDrag({ ...drag, over: key, after });
  };

  const onDrop = (event: DragEvent) => {
    // Without a tab crossed there is no place to move to.
    if (!drag?.over) return;
    event.preventDefault();
    onMove(drag.key, drag.over, drag.after ?? false);
    // Removes the drop mark; the end of the drag also does so, which covers a cancelled one.
    setDrag(undefined);
  };

  return (
    <div className={styles.bar}>
      <div
        ref={strip}
        role="tablist"
        aria-label={t("wb.tabBar.openTabs")}
        className={joinClasses(
          styles.strip,
          overflow.start && styles.fadeStart,
          overflow.end && styles.fadeEnd,
        )}
        onDoubleClick={(event) => event.target === event.currentTarget && onNew()}
        onKeyDown={onKeyDown}
        onDragStart={onDragStart}
        onDragOver={onDragOver}
        onDrop={onDrop}
        onDragEnd={() => setDrag(undefined)}
      >
        {tabs.map((tab) => (
          <Tab
            key={tab.key}
            tab={tab}
            isActive={tab.key === activeKey}
            isDragged={drag?.key === tab.key}
            dropMark={drag?.over === tab.key ? (drag.after ? "after" : "before") : undefined}
            onActivate={onActivate}
            onClose={props.onClose}
            onContextMenu={props.onContextMenu}
          />
        ))}
      </div>
      <IconButton isSmall label={t("wb.tabBar.newTab")} hint={newHint} onClick={onNew}>
        <PlusIcon size={14} />
      </IconButton>
      <IconButton
        isSmall
        label={t("wb.tabBar.allTabs")}
        hint={t("wb.tabBar.allTabsCount", { count: tabs.length })}
        onClick={(event) => {
          // The list of all tabs is placed from the button's lower right corner.
          const { right, bottom } = event.currentTarget.getBoundingClientRect();
          onShowAll(right - 4, bottom + 4);
        }}
      >
        <ChevronDownIcon size={14} />
      </IconButton>
    </div>
  );
}

interface TabProps {
  readonly tab: TabDisplay;
  readonly isActive: boolean;
  readonly isDragged: boolean;
  /**
   * The value also serves as the name of the CSS class that draws the mark.
   */
  readonly dropMark: "before" | "after" | undefined;
  /**
   * The callbacks are not part of the comparison that skips rendering, so a tab may keep calling
   * those of an earlier render. They must not rely on values captured from the latest one.
   */
  onActivate(key: string): void;
  onClose(key: string): void;
  onContextMenu(key: string, x: number, y: number): void;
}

/**
 * The event may start at an icon or text inside a tab, so this climbs to the element that carries
 * the key; null outside the tabs.
 */
const tabOf = (event: SyntheticEvent) =>
  event.target instanceof Element ? event.target.closest<HTMLElement>("[data-key]") : null;

/** Memoized: while ten tasks stream, a bar of thirty tabs must not render them all each time. */
const Tab = memo(
  function Tab({ tab, isActive, isDragged, dropMark, ...on }: TabProps) {
    const { t } = useLocale();
    const closeHint = useCurrentKeys(t("wb.tabBar.closeTabShortcut"));
    const { key, title, pinned, dirty } = tab;
    const shortTitle = shortenPathTitle(title);

    const onMiddleClick = (event: MouseEvent) => {
      // Button 1 is the middle one. A pinned tab ignores it, as it also has no close button.
      if (event.button === 1 && !pinned) on.onClose(key);
    };

    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the mouse finds here what the label and the menu offer
      <div
        role="presentation"
        data-key={key}
        draggable
        className={joinClasses(
          styles.tab,
          isActive && styles.active,
          pinned && styles.pinned,
          isDragged && styles.dragged,
          dropMark && styles[dropMark],
        )}
        onMouseDown={(event) => event.button === 1 && event.preventDefault()}
        onAuxClick={onMiddleClick}
        onContextMenu={(event) => {
          // Keeps the browser's own menu from opening over this one.
          event.preventDefault();
          on.onContextMenu(key, event.clientX, event.clientY);
        }}
      >
        <button
          type="button"
          role="tab"
          aria-selected={isActive}
          aria-label={pinned ? title : undefined}
          title={tab.tooltip ?? title}
          tabIndex={isActive ? 0 : -1}
          className={styles.label}
          onClick={() => on.onActivate(key)}
        >
          <span className={styles.icon}>{tab.icon}</span>
          {!pinned && (
            <OneLine kind="name" className={styles.title}>
              {shortTitle}
            </OneLine>
          )}
          {!pinned && tab.tag && <Tag>{tab.tag}</Tag>}
          {tab.status && <Dot state={tab.status} label={t(statusLabels[tab.status])} />}
        </button>
        {pinned ? (
          <>
            {dirty && <Dot state="unread" label={t("wb.tabBar.unsaved")} />}
            <PinIcon size={9} className={styles.pin} />
          </>
        ) : (
          <button
            type="button"
            tabIndex={-1}
            // A list of tabs may hold only tabs. The keyboard closes one with Delete.
            aria-hidden
            aria-label={t(dirty ? "wb.tabBar.closeUnsavedTabLabel" : "wb.tabBar.closeTabLabel", { title })}
            title={dirty ? t("wb.tabBar.unsaved") : closeHint}
            className={joinClasses(styles.close, dirty && styles.dirty)}
            onClick={() => on.onClose(key)}
          >
            <CloseIcon size={12} />
          </button>
        )}
      </div>
    );
  },
  (before, after) =>
    before.isActive === after.isActive &&
    before.isDragged === after.isDragged &&
    before.dropMark === after.dropMark &&
    before.tab === after.tab,
);

/**
 * Needs an entry for each status a tab can have, as the label is looked up by it.
 */
const statusLabels = {
  running: "wb.tabBar.statusRunning",
  waiting: "wb.tabBar.statusWaiting",
  done: "wb.tabBar.statusDone",
} as const;

/**
 * Tells whether tabs are hidden before or after the visible part of the strip, for the fades at
 * its ends. It measures on scroll, on resize and when the number of tabs changes.
 */
function useOverflow(strip: React.RefObject<HTMLDivElement | null>, count: number) {
  const [overflow, setOverflow] = useState({ start: false, end: false });
  // biome-ignore lint/correctness/useExhaustiveDependencies: one more tab may overflow
  useEffect(() => {
    const element = strip.current;
    if (!element) return;
    const measure = () => {
      // In right-to-left, scrollLeft runs from 0 to negative values; the absolute value is the
      // distance from the start in both directions.
      const offset = Math.abs(element.scrollLeft);
      const start = offset > 2;
      // Two pixels of slack absorb rounding. With 900 of content in 600 of width, an offset of 297
      // still hides something, but 298 counts as the end.
      const end = offset + element.clientWidth < element.scrollWidth - 2;
      // Giving back the earlier object lets React skip the render, which matters as scrolling
      // calls this very often.
      setOverflow((before) => (before.start === start && before.end === end ? before : { start, end }));
    };
    const onWheel = (event: WheelEvent) => {
      // A mostly sideways movement scrolls the strip by itself; only a mostly vertical one is
      // translated.
      if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
      event.preventDefault();
      // Down goes on towards the end, whichever side that is.
      element.scrollLeft += getComputedStyle(element).direction === "rtl" ? -event.deltaY : event.deltaY;
    };
    // Reports the strip's own size. More tabs in a strip of the same size do not trigger it, hence
    // the count among the dependencies.
    const observer = new ResizeObserver(() => {
      measure();
      // A narrower window must not cut off the tab that it shows.
      element.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest", inline: "nearest" });
    });
    observer.observe(element);
    element.addEventListener("scroll", measure, { passive: true });
    // Added by hand because React registers its wheel listeners as passive, where preventing the
    // default has no effect.
    element.addEventListener("wheel", onWheel);
    measure();
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", measure);
      element.removeEventListener("wheel", onWheel);
    };
  }, [strip, count]);
  return overflow;
}

/*
 * Shows a menu at a given point, attached to the body so that no container clips it. The menu
 * element itself holds the focus, and `active` is the index of the highlighted row, moved by both
 * keys and pointer and announced through `aria-activedescendant`. The place is measured and
 * corrected before the first paint. Whether the menu is open is the caller's state: a press
 * outside, a wheel turn, a resize, a lost window focus, Escape and a choice all just call
 * `onClose`.
 */
import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal, flushSync } from "react-dom";
import { joinClasses } from "../join-classes.ts";
import { useLocale } from "../state/locale.tsx";
import styles from "./context-menu.module.css";
import { popoverMargin } from "./placement.ts";
import { useReturnFocus } from "./return-focus.ts";

export type ContextMenuItem = { readonly kind: "separator" } | ContextMenuEntry;

export interface ContextMenuEntry {
  /**
   * Absent in an entry, so that comparing `kind` with "separator" tells the two shapes apart.
   */
  readonly kind?: undefined;
  readonly label: string;
  readonly icon?: ReactNode;
  /** A short text at the end of the row, such as a key combination. */
  readonly hint?: string;
  readonly danger?: boolean;
  readonly disabled?: boolean;
  onSelect(): void;
}

export interface ContextMenuProps {
  readonly x: number;
  readonly y: number;
  readonly items: readonly ContextMenuItem[];
  onClose(): void;
  readonly label?: string;
  /**
   * With "right", `x` is the menu's right edge instead of its left one. In the same way `anchor`
   * "above" makes `y` the bottom edge.
   */
  readonly align?: "left" | "right";
  readonly anchor?: "below" | "above";
  readonly header?: ReactNode;
}

/**
 * Accepts undefined because an index of -1, or one beyond the end, finds no item.
 */
const isSelectable = (item: ContextMenuItem | undefined): item is ContextMenuEntry =>
  item !== undefined && item.kind !== "separator" && !item.disabled;

export function ContextMenuPopup({
  x,
  y,
  items,
  onClose,
  label,
  align = "left",
  anchor = "below",
  header,
}: ContextMenuProps) {
  const { t } = useLocale();
  const menu = useRef<HTMLDivElement>(null);
  useReturnFocus();
  // Is -1 if no entry can be chosen. Then no row is announced, and Enter finds nothing to
  // activate.
  const [active, setActive] = useState(() => items.findIndex(isSelectable));
  const [place, setPlace] = useState<CSSProperties>({ left: x, top: y });

  // A layout effect runs before the browser paints, so the menu is not seen jumping from the
  // requested point to the corrected one.
  useLayoutEffect(() => {
    const element = menu.current;
    if (!element) return;
    // The menu bar lies above the page.
    const page = document.body.getBoundingClientRect();
    const maxHeight = page.height - 2 * popoverMargin;
    const width = element.offsetWidth;
    const height = Math.min(element.offsetHeight, maxHeight);
    // With a margin of 8, a page from 0 to 800 and a menu 200 wide, an `x` of 700 becomes min(700,
    // 600 - 8) = 592. The outer `Math.max` wins if the menu does not fit, which keeps its start in
    // view.
    const clamp = (value: number, start: number, end: number) =>
      Math.max(start + popoverMargin, Math.min(value, end - popoverMargin));
    setPlace({
      left: clamp(align === "right" ? x - width : x, page.left, page.right - width),
      top: clamp(anchor === "above" ? y - height : y, page.top, page.bottom - height),
      maxHeight,
    });
    element.focus({ preventScroll: true });
  }, [x, y, align, anchor]);

  useEffect(() => {
    const onPress = (event: MouseEvent) => {
      // A press inside must leave the menu open, or it would be gone before the click reaches the
      // entry.
      if (!menu.current?.contains(event.target as Node)) onClose();
    };
    const onWheel = (event: WheelEvent) => {
      const { current: element } = menu;
      // A menu that is higher than the window scrolls.
      const isScrolling =
        element?.contains(event.target as Node) && element.scrollHeight > element.clientHeight;
      if (!isScrolling) onClose();
    };
    // In the capture phase, before the pressed element opens something of its own.
    document.addEventListener("mousedown", onPress, true);
    window.addEventListener("blur", onClose);
    window.addEventListener("resize", onClose);
    document.addEventListener("wheel", onWheel, { passive: true, capture: true });
    return () => {
      // The capture flag has to match the one used for adding, or the listener would stay on the
      // document.
      document.removeEventListener("mousedown", onPress, true);
      window.removeEventListener("blur", onClose);
      window.removeEventListener("resize", onClose);
      document.removeEventListener("wheel", onWheel, { capture: true });
    };
  }, [onClose]);

  const activate = (index: number) => {
    const item = items[index];
    if (!isSelectable(item)) return;
    // A dialog that the entry opens will return the focus to wherever it is now.
    flushSync(onClose);
    // `flushSync` has already applied the state changes of `onClose`, which React would otherwise
    // put off until this event handler has ended.
    item.onSelect();
  };

  const move = (step: 1 | -1) => {
    // Without an entry to stop at, the loop below would never end.
    if (!items.some(isSelectable)) return;
    let next = active;
    // Wraps around at both ends. Adding the length keeps the index from going negative: with 4
    // items, a step of -1 from 0 gives (0 - 1 + 4) % 4 = 3.
    do next = (next + step + items.length) % items.length;
    while (!isSelectable(items[next]));
    setActive(next);
    document.getElementById(`context-menu-${next}`)?.scrollIntoView({ block: "nearest" });
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "ArrowDown") move(1);
    else if (event.key === "ArrowUp") move(-1);
    else if (event.key === "Enter" || event.key === " ") activate(active);
    else if (event.key === "Escape") onClose();
    else return;
    // Only handled keys get here. They must not scroll the page, nor reach handlers of the React
    // parents, to which events bubble even out of a portal.
    event.preventDefault();
    event.stopPropagation();
  };

  return createPortal(
    <div
      ref={menu}
      role="menu"
      tabIndex={-1}
      aria-label={label ?? t("wb.contextMenu.defaultLabel")}
      aria-activedescendant={active < 0 ? undefined : `context-menu-${active}`}
      className={joinClasses("context-menu", styles.menu)}
      style={place}
      onKeyDown={onKeyDown}
      onContextMenu={(event) => event.preventDefault()}
    >
      {header && <div className={styles.header}>{header}</div>}
      {items.map((item, index) =>
        item.kind === "separator" ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: the entries of an open menu keep their places
          <hr key={index} className={styles.separator} />
        ) : (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: the entries of an open menu keep their places
            key={index}
            id={`context-menu-${index}`}
            type="button"
            role="menuitem"
            tabIndex={-1}
            disabled={item.disabled}
            className={joinClasses(
              styles.item,
              index === active && styles.active,
              item.danger && styles.dangerous,
            )}
            onPointerMove={() => isSelectable(item) && index !== active && setActive(index)}
            onClick={() => activate(index)}
          >
            <span className={styles.icon}>{item.icon}</span>
            <span className={styles.label}>{item.label}</span>
            {item.hint && (
              <span dir="auto" className={styles.hint}>
                {item.hint}
              </span>
            )}
          </button>
        ),
      )}
    </div>,
    document.body,
  );
}

/*
 * Draws one sidebar row: a main button with the content, and pin and options buttons beside it.
 * The caller owns the state and supplies the actions, and the row turns clicks, keys and drags
 * into calls to them. The menu can be opened by key, by right click or by the options button, and
 * each way works out its own place for it in window coordinates. Left and right swap with the
 * direction of the text.
 */
import type { DragEvent, KeyboardEvent, MouseEvent, ReactNode } from "react";
import { IconButton } from "../../base/controls/button.tsx";
import { MoreIcon, PinIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import type { MenuPlace } from "./row-menu.ts";
import styles from "./sidebar-row.module.css";

export interface SidebarRowProps {
  readonly name: string;
  readonly title: string;
  readonly className?: string;
  readonly isCurrent?: boolean;
  readonly isPressed?: boolean;
  readonly isPinned: boolean;
  /**
   * Only an explicit false hides the pin button. Left out, it counts as true.
   */
  readonly canPin?: boolean;
  readonly isMenuOpen: boolean;
  /** What stands at the end until the row's buttons take its place. */
  readonly end?: ReactNode;
  readonly children: ReactNode;
  /**
   * Called for a click on the main button and for Enter or Space on it, hence the two event types.
   */
  onOpen(event: MouseEvent | KeyboardEvent): void;
  onRename(): void;
  onPin(): void;
  onMenu(place: MenuPlace): void;
  /**
   * Receives the keys that the row does not handle itself. It has to prevent their default action
   * on its own.
   */
  onKey?(event: KeyboardEvent<HTMLElement>): void;
  /**
   * Without this the row cannot be dragged.
   */
  readonly drag?: {
    readonly isDragged: boolean;
    /**
     * The value also serves as the name of a class in the style sheet.
     */
    readonly mark: "before" | "after" | undefined;
    onDragStart(event: DragEvent): void;
    onDragOver(event: DragEvent): void;
    onDrop(event: DragEvent): void;
    onDragEnd(): void;
  };
}

/** What project rows and task rows have in common: keys, menu, pin, and buttons that show on demand. */
export function SidebarRow(props: SidebarRowProps) {
  const { name, isPinned, isMenuOpen, drag, onMenu } = props;
  const { t, dir } = useLocale();

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { left, right, bottom } = event.currentTarget.getBoundingClientRect();
    if (event.key === "Enter" || event.key === " ") props.onOpen(event);
    else if (event.key === "F2") props.onRename();
    else if (event.key === "ContextMenu" || (event.key === "F10" && event.shiftKey)) {
      // A key press has no pointer position, so the menu goes below the main button, 24 pixels in
      // from the side where the text starts. With left at 8 and right at 248, x is 32 for
      // left-to-right text and 224 for right-to-left.
      onMenu(
        dir === "ltr"
          ? { x: left + 24, y: bottom, align: "left" }
          : { x: right - 24, y: bottom, align: "right" },
      );
    } else return props.onKey?.(event);
    // Reached only by the keys handled above. For Enter it also stops the button from firing its
    // own click, which would call onOpen a second time.
    event.preventDefault();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the mouse finds here what keys find at the buttons
    <div
      draggable={drag !== undefined}
      data-pressed={props.isPressed || undefined}
      className={joinClasses(
        styles.row,
        props.isCurrent && styles.current,
        isMenuOpen && styles.menuOpen,
        drag?.isDragged && styles.dragged,
        drag?.mark && styles[drag.mark],
        props.className,
      )}
      onContextMenu={(event) => {
        // Keeps the browser's own menu from showing as well.
        event.preventDefault();
        onMenu({ x: event.clientX, y: event.clientY, align: dir === "ltr" ? "left" : "right" });
      }}
      onDragStart={drag?.onDragStart}
      onDragOver={drag?.onDragOver}
      onDrop={drag?.onDrop}
      onDragEnd={drag?.onDragEnd}
    >
      <button
        type="button"
        title={props.title}
        aria-pressed={props.isPressed || undefined}
        aria-current={props.isCurrent || undefined}
        className={styles.main}
        onClick={props.onOpen}
        onDoubleClick={props.onRename}
        onKeyDown={onKeyDown}
      >
        <span className={styles.content}>{props.children}</span>{" "}
        {props.end && <span className={styles.end}>{props.end}</span>}
      </button>
      <span className={joinClasses(styles.buttons, isPinned && styles.hasPin)}>
        {props.canPin !== false && (
          <IconButton
            isSmall
            tabIndex={-1}
            aria-pressed={isPinned}
            className={styles.pin}
            label={t(isPinned ? "wb.sidebar.itemUnpinLabel" : "wb.sidebar.itemPinLabel", { name })}
            hint={t(isPinned ? "wb.sidebar.unpin" : "wb.sidebar.pinToTop")}
            onClick={props.onPin}
          >
            <PinIcon size={15} fill={isPinned ? "currentColor" : "none"} />
          </IconButton>
        )}
        <IconButton
          isSmall
          tabIndex={-1}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          className={styles.more}
          label={t("wb.sidebar.optionsFor", { name })}
          hint={t("wb.sidebar.options")}
          onClick={(event) => {
            // Measures the options button, not the row. The menu lines up with the button's right
            // edge in left-to-right text, the opposite side from the one used for keys and right
            // clicks.
            const { left, right, bottom } = event.currentTarget.getBoundingClientRect();
            const side =
              dir === "ltr" ? ({ x: right, align: "right" } as const) : ({ x: left, align: "left" } as const);
            // isFromButton lets useRowMenu recognise a click whose press has just closed this
            // row's menu, so that a second click on the button leaves it closed.
            onMenu({ ...side, y: bottom + 4, isFromButton: true });
          }}
        >
          <MoreIcon />
        </IconButton>
      </span>
    </div>
  );
}

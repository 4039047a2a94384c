import { createStore } from "../../base/state/store.ts";
import { prefersReducedMotion } from "../reduced-motion.ts";
import { guessRowHeight } from "./guess-row-height.ts";
import { RowHeights, type RowRange } from "./row-heights.ts";
import { type ScrollPosition, scrollPositions } from "./scroll-positions.ts";
import type { ThreadRow } from "./thread-rows.ts";

/** Within this distance of the end, the view counts as being at the end. */
const nearEndPx = 80;
/** How much is laid out above and below what is seen, so that scrolling finds it there. */
const marginPx = 1_200;
/** New text doesn't pull back a person who goes up by small steps. */
const scrollingUpMs = 250;
/** For so long the view may still glide after a turn of the wheel or a key press. */
const glidingMs = 600;
const mostSelectedRows = 400;
/** How close to the edge the view brings what the person has just opened. */
const openedEdgePx = 8;
const opensSomething = '[aria-expanded="false"], details:not([open]) > summary';

type Rows = readonly ThreadRow[];

/** What is on the page. */
export interface ShownRows extends RowRange {
  /** Rows elsewhere that hold the focus or an end of the selection. */
  readonly kept: readonly number[];
  readonly isJumpShown: boolean;
}

/**
 * Scrolls a conversation of any length, of which only the rows around the seen part are on the page. The
 * view follows the end until the person scrolls away, and then stays where they put it. Changes above the
 * seen part don't move it: the browser anchors the scroll position.
 */
export class ConversationScroll {
  readonly shown;
  private readonly heights = new RowHeights<ThreadRow>(guessRowHeight);
  private readonly scrollKey: string | undefined;
  private readonly saved: ScrollPosition | undefined;
  private readonly rowSizes = new ResizeObserver((entries) => this.measure(entries));
  private rows: Rows;
  private scroller: HTMLElement | undefined;
  private list: HTMLElement | undefined;
  private sticks: boolean;
  private isPlaced = false;
  /** None until the person has seen something. */
  private margin = 0;
  private isGliding = false;
  private lastTop = 0;
  private lastHeight = 0;
  private scrolledUpAt = Number.NEGATIVE_INFINITY;
  private touchedAt = Number.NEGATIVE_INFINITY;
  /** A mouse button is down: on the scroll bar, or while selecting. */
  private isHeld = false;
  /** What the person has clicked to open something, until the view has made room for that. */
  private opened: { readonly key: string; readonly offset: number } | undefined;
  private target: { readonly key: string; readonly behavior: ScrollBehavior } | undefined;

  constructor(rows: Rows, scrollKey: string | undefined) {
    this.rows = rows;
    this.scrollKey = scrollKey;
    const saved = scrollKey === undefined ? undefined : scrollPositions.get(scrollKey);
    this.saved = saved?.stick === false ? saved : undefined;
    this.sticks = this.saved === undefined;
    const first = this.saved
      ? this.rangeAround(this.saved.row?.key)
      : this.heights.atEnd(rows, window.innerHeight);
    this.shown = createStore<ShownRows>({ ...first, kept: [], isJumpShown: !this.sticks });
  }

  attach(scroller: HTMLElement, list: HTMLElement): () => void {
    this.scroller = scroller;
    this.list = list;
    const sizes = new ResizeObserver(() => this.onResize());
    sizes.observe(scroller);
    sizes.observe(list);
    const listening = new AbortController();
    const options = { passive: true, signal: listening.signal };
    const touch = () => {
      this.touchedAt = performance.now();
    };
    scroller.addEventListener("scroll", () => this.onScroll(), options);
    scroller.addEventListener("scrollend", () => this.endGlide(), options);
    scroller.addEventListener(
      "wheel",
      () => {
        this.isGliding = false;
        touch();
      },
      options,
    );
    scroller.addEventListener("touchmove", touch, options);
    scroller.addEventListener("click", (event) => this.noteOpening(event), { ...options, capture: true });
    const onKeyDown = ({ target }: KeyboardEvent) => {
      const isWriting = target instanceof Element && target.closest("input, textarea, [contenteditable]");
      if (!isWriting) touch();
    };
    window.addEventListener("keydown", onKeyDown, { ...options, capture: true });
    // The end of a scroll bar drag shows only in the next pointer move.
    for (const type of ["pointerdown", "pointermove", "pointerup"] as const) {
      const hold = ({ buttons, target }: PointerEvent) => {
        if (type === "pointerdown") this.isHeld = scroller.contains(target as Node);
        else if (buttons === 0) this.isHeld = false;
      };
      window.addEventListener(type, hold, { ...options, capture: true });
    }
    // Two frames: the first callback still runs before the paint.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => {
        this.margin = marginPx;
        this.update();
      });
    });
    return () => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      listening.abort();
      this.scroller = undefined;
      this.list = undefined;
    };
  }

  /** For the element of each row. */
  readonly rowRef = (element: HTMLElement | null) => {
    if (!element) return undefined;
    this.rowSizes.observe(element);
    return () => this.rowSizes.unobserve(element);
  };

  /** How high the rows are that are not on the page. */
  gap(rows: Rows, start: number, end: number): number {
    return this.heights.sum(rows, start, end);
  }

  /** Called after each render of the rows, before the paint. */
  afterRender(rows: Rows): void {
    // Rows that merely grow report that themselves; to measure them here would lay the page out twice.
    const hasOthers = rows.length !== this.rows.length || rows.at(-1)?.key !== this.rows.at(-1)?.key;
    this.rows = rows;
    this.place();
    if (hasOthers) {
      this.update();
      this.recordTop();
    }
    this.reachTarget();
  }

  /** Shows the row in the middle. Nearby the view glides there, so that the person sees where it goes. */
  scrollTo(key: string): void {
    this.sticks = false;
    this.target = { key, behavior: this.elementOf(key) ? glide() : "instant" };
    if (this.reachTarget()) return;
    if (this.rows.some((row) => row.key === key)) this.shown.set(this.rangeAround(key));
  }

  jumpToEnd(): void {
    const { scroller } = this;
    if (!scroller) return;
    this.sticks = true;
    this.shown.set({ isJumpShown: false });
    const distance = scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight;
    this.isGliding = glide() === "smooth" && distance > 1 && distance < 2 * scroller.clientHeight;
    if (!this.isGliding) {
      this.follow();
      return;
    }
    scroller.scrollTo({ top: scroller.scrollHeight, behavior: "smooth" });
    // No "scrollend" comes when the view did not move after all, such as when its content has shrunk.
    setTimeout(() => this.endGlide(), glidingMs);
  }

  private place(): void {
    const { scroller, saved } = this;
    if (this.isPlaced || !scroller?.clientHeight) return;
    this.isPlaced = true;
    const row = saved?.row && this.elementOf(saved.row.key);
    if (!saved) this.scrollToEnd();
    else if (row && saved.row) scroller.scrollTop += distanceFromTop(row, scroller) + saved.row.offset;
    else scroller.scrollTop = saved.top;
  }

  private reachTarget(): boolean {
    const element = this.target && this.elementOf(this.target.key);
    if (!element || !this.target) return false;
    element.scrollIntoView({ block: "center", behavior: this.target.behavior });
    this.target = undefined;
    return true;
  }

  private onScroll(): void {
    const { scroller, scrollKey } = this;
    // A conversation behind another tab has no sizes.
    if (!scroller?.clientHeight || !this.isPlaced) return;
    const { scrollTop: top, scrollHeight, clientHeight } = scroller;
    const below = scrollHeight - top - clientHeight;
    // What the view shows may have become shorter, and longer again before this event came.
    const isMoved = this.isPersonScrolling() || scrollHeight === this.lastHeight;
    const isUp = top < this.lastTop && below >= 1 && isMoved;
    if (isUp) this.scrolledUpAt = performance.now();
    this.lastTop = top;
    this.lastHeight = scrollHeight;
    if (!this.isGliding) {
      // The event comes late: when the view hasn't gone up, it is the end that has moved on meanwhile.
      this.sticks = below < nearEndPx || (this.sticks && !isUp);
      this.shown.set({ isJumpShown: !this.sticks });
    }
    if (scrollKey !== undefined) {
      scrollPositions.set(scrollKey, { top, stick: this.sticks, row: this.firstSeenRow(scroller) });
    }
    this.update();
  }

  private isPersonScrolling(): boolean {
    return this.isHeld || performance.now() - this.touchedAt < glidingMs;
  }

  private endGlide(): void {
    if (!this.isGliding) return;
    this.isGliding = false;
    this.follow();
  }

  private onResize(): void {
    const { scroller } = this;
    if (!scroller?.clientHeight) return;
    this.place();
    this.recordTop();
    // When everything fits, no scroll event comes that would say so.
    if (scroller.scrollHeight <= scroller.clientHeight) {
      this.sticks = true;
      this.shown.set({ isJumpShown: false });
    }
    const isGoingUp = performance.now() - this.scrolledUpAt < scrollingUpMs;
    if (this.showOpened(scroller)) return;
    if (this.sticks && !this.isGliding && !isGoingUp) this.follow();
    else this.update();
  }

  private noteOpening({ target }: MouseEvent): void {
    const control = target instanceof Element ? target.closest(opensSomething) : null;
    const row = control?.closest<HTMLElement>("[data-row]");
    if (!control || !row || !this.sticks || this.isGliding) return;
    const offset = control.getBoundingClientRect().top - row.getBoundingClientRect().top;
    const opened = { key: row.dataset.row ?? "", offset };
    this.opened = opened;
    // What opens does so before the next frame, and its size is reported in that.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        if (this.opened === opened) this.opened = undefined;
      }),
    );
  }

  /** Follows the end only as far as the clicked control stays in view. Returns false if all fits. */
  private showOpened(scroller: HTMLElement): boolean {
    const { opened } = this;
    this.opened = undefined;
    const row = opened && this.elementOf(opened.key);
    if (!row) return false;
    const room = distanceFromTop(row, scroller) + opened.offset - openedEdgePx;
    if (scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight <= room) return false;
    this.sticks = false;
    scroller.scrollTop += Math.max(0, room);
    this.recordTop();
    this.onScroll();
    return true;
  }

  private follow(): void {
    this.update();
    this.scrollToEnd();
  }

  private scrollToEnd(): void {
    const { scroller } = this;
    if (!scroller) return;
    scroller.scrollTop = scroller.scrollHeight;
    this.recordTop();
  }

  /** Movements outside scroll events come from content changes, not from the person. */
  private recordTop(): void {
    if (!this.scroller?.clientHeight) return;
    this.lastTop = this.scroller.scrollTop;
    this.lastHeight = this.scroller.scrollHeight;
  }

  private measure(entries: readonly ResizeObserverEntry[]): void {
    if (!this.scroller?.clientHeight) return;
    for (const { target, borderBoxSize } of entries) {
      const { row } = (target as HTMLElement).dataset;
      if (row !== undefined && target.isConnected) this.heights.set(row, borderBoxSize[0]?.blockSize ?? 0);
    }
  }

  /** Puts rows on the page before the person gets to them, and takes away those that are far off. */
  private update(): void {
    const { scroller, list, rows } = this;
    if (!scroller?.clientHeight || !list) return;
    const { clientHeight: height } = scroller;
    const top = -distanceFromTop(list, scroller);
    const rowsWithin = (margin: number) =>
      this.sticks && !this.isGliding && !this.opened
        ? this.heights.atEnd(rows, height + margin)
        : this.heights.between(rows, top - margin, top + height + margin);
    const needed = rowsWithin(this.margin / 2);
    const { start, end } = this.shown.get();
    const isEnough = start <= needed.start && end >= needed.end && end <= rows.length;
    const isTooMuch = end - start > 3 * (needed.end - needed.start) + 40;
    if (!isEnough || isTooMuch) this.shown.set(rowsWithin(this.margin));
    const kept = this.rowsInUse(list);
    if (kept.join() !== this.shown.get().kept.join()) this.shown.set({ kept });
  }

  /** The focus and the selection would be lost with their rows. */
  private rowsInUse(list: HTMLElement): readonly number[] {
    const selection = document.getSelection();
    const isSelecting = selection !== null && !selection.isCollapsed;
    const indexOf = (node: Node | null) => {
      const element = node instanceof Element ? node : node?.parentElement;
      const row = list.contains(element ?? null) ? element?.closest<HTMLElement>("[data-row]") : undefined;
      return row ? this.rows.findIndex(({ key }) => key === row.dataset.row) : -1;
    };
    const focused = indexOf(document.activeElement);
    const from = isSelecting ? indexOf(selection.anchorNode) : -1;
    const to = isSelecting ? indexOf(selection.focusNode) : -1;
    const [first, last] = [Math.min(from, to), Math.max(from, to)];
    const isWhole = first >= 0 && last - first <= mostSelectedRows;
    const selected = isWhole
      ? Array.from({ length: last - first + 1 }, (_, index) => first + index)
      : [from, to];
    return [...new Set([focused, ...selected])].filter((index) => index >= 0).toSorted((a, b) => a - b);
  }

  private rangeAround(key: string | undefined): RowRange {
    const index = Math.max(
      0,
      this.rows.findIndex((row) => row.key === key),
    );
    const top = this.heights.sum(this.rows, 0, index);
    return this.heights.between(this.rows, top - marginPx, top + window.innerHeight + marginPx);
  }

  private firstSeenRow(scroller: HTMLElement): ScrollPosition["row"] {
    const edge = scroller.getBoundingClientRect().top;
    for (const row of this.list?.querySelectorAll<HTMLElement>("[data-row]") ?? []) {
      const { top, bottom } = row.getBoundingClientRect();
      if (bottom > edge) return { key: row.dataset.row ?? "", offset: edge - top };
    }
    return undefined;
  }

  private elementOf(key: string): HTMLElement | null | undefined {
    return this.list?.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`);
  }
}

const distanceFromTop = (element: HTMLElement, scroller: HTMLElement): number =>
  element.getBoundingClientRect().top - scroller.getBoundingClientRect().top;

const glide = (): ScrollBehavior => (prefersReducedMotion() ? "instant" : "smooth");

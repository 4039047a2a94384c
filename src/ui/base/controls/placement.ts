import { type RefObject, useLayoutEffect, useRef, useState } from "react";

/** The distance that popovers and menus keep from the edge of what can be seen. */
export const popoverMargin = 8;

export interface ClipRect {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** The part of the window in which the element can be seen: scrolling parents cut it. */
export function clipRectOf(element: Element): ClipRect {
  const root = document.documentElement;
  let [left, right, top, bottom] = [0, root.clientWidth, 0, root.clientHeight];
  for (
    let parent = element.parentElement;
    parent && parent !== document.body;
    parent = parent.parentElement
  ) {
    const { overflowX, overflowY } = getComputedStyle(parent);
    if (overflowX === "visible" && overflowY === "visible") continue;
    const rect = parent.getBoundingClientRect();
    if (overflowX !== "visible") {
      left = Math.max(left, rect.left);
      right = Math.min(right, rect.right);
    }
    if (overflowY !== "visible") {
      top = Math.max(top, rect.top);
      bottom = Math.min(bottom, rect.bottom);
    }
  }
  return { left, right, top, bottom };
}

export type HorizontalSide = "left" | "right";
export type VerticalSide = "up" | "down";

export function useFlipHorizontal(
  popover: RefObject<Element | null>,
  isOpen: boolean,
  preferred: HorizontalSide,
): HorizontalSide {
  return useFlip(popover, isOpen, preferred, (side, rect, clip, element) => {
    const isCutLeft = rect.left < clip.left + popoverMargin;
    const isCutRight = rect.right > clip.right - popoverMargin;
    // "left" stands for the start of the line, from where the popover goes on towards its end.
    const isRightToLeft = getComputedStyle(element).direction === "rtl";
    const isCut = (side === "left") === isRightToLeft ? isCutLeft : isCutRight;
    if (!isCut) return side;
    return side === "left" ? "right" : "left";
  });
}

export function useFlipVertical(
  popover: RefObject<Element | null>,
  isOpen: boolean,
  preferred: VerticalSide,
): VerticalSide {
  return useFlip(popover, isOpen, preferred, (side, rect, clip) => {
    if (side === "down") return rect.bottom > clip.bottom - popoverMargin ? "up" : side;
    return rect.top < clip.top + popoverMargin ? "down" : side;
  });
}

/** Measured before the screen is painted, and at most once an opening: what fits on neither side must not flicker. */
function useFlip<Side>(
  popover: RefObject<Element | null>,
  isOpen: boolean,
  preferred: Side,
  choose: (side: Side, rect: DOMRect, clip: ClipRect, element: Element) => Side,
): Side {
  const [side, setSide] = useState(preferred);
  const hasFlipped = useRef(false);
  useLayoutEffect(() => {
    if (!isOpen) {
      hasFlipped.current = false;
      setSide(preferred);
      return;
    }
    const element = popover.current;
    if (hasFlipped.current || !element) return;
    const next = choose(side, element.getBoundingClientRect(), clipRectOf(element), element);
    if (next === side) return;
    hasFlipped.current = true;
    setSide(next);
  });
  return isOpen ? side : preferred;
}

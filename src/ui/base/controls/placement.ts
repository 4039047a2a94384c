import { type RefObject, useLayoutEffect, useRef, useState } from "react";

/** The distance that popovers and menus keep from the edge of what can be seen. */
export const popoverMargin = 8;
/** Between a popover and the control that opened it. */
const popoverGap = 6;

interface ClipRect {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** The part of the page in which the element can be seen: scrolling parents cut it, and the menu bar lies above it. */
function clipRectOf(element: Element): ClipRect {
  let { left, right, top, bottom } = document.body.getBoundingClientRect();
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

/**
 * The side on which the popover isn't cut off and, where it is on both, how far it has to move to the right. Measured
 * before the screen is painted, and changed at most once: what fits on neither side must not flicker.
 */
export function useHorizontalPlace(
  popover: RefObject<Element | null>,
  preferred: HorizontalSide,
): { readonly side: HorizontalSide; readonly shift: number } {
  const [side, setSide] = useState(preferred);
  const [shift, setShift] = useState(0);
  const hasFlipped = useRef(false);
  const hasShifted = useRef(false);
  useLayoutEffect(() => {
    const element = popover.current;
    if (hasShifted.current || !element) return;
    const rect = element.getBoundingClientRect();
    const clip = clipRectOf(element);
    const cutLeft = clip.left + popoverMargin - rect.left;
    const cutRight = rect.right - (clip.right - popoverMargin);
    if (hasFlipped.current) {
      hasShifted.current = true;
      setShift(Math.max(cutLeft, 0) - Math.max(cutRight, 0));
      return;
    }
    // "left" stands for the start of the line, from where the popover goes on towards its end.
    const isRightToLeft = getComputedStyle(element).direction === "rtl";
    if (((side === "left") === isRightToLeft ? cutLeft : cutRight) <= 0) return;
    hasFlipped.current = true;
    setSide(side === "left" ? "right" : "left");
  });
  return { side, shift };
}

/**
 * The side on which the popover fits or, where it fits on none, the one with more room; and how high it may be there.
 * The side stays while the popover is open.
 */
export function useRoom(
  popover: RefObject<HTMLElement | null>,
  preferred: VerticalSide,
): { readonly direction: VerticalSide; readonly height: number | undefined } {
  const [direction, setDirection] = useState<VerticalSide>();
  const [height, setHeight] = useState<number>();
  // Measured after each render: a hint that appears below the composer moves its buttons up.
  useLayoutEffect(() => {
    const element = popover.current;
    const anchor = element?.offsetParent?.getBoundingClientRect();
    if (!element || !anchor) return;
    const clip = clipRectOf(element);
    const room = {
      up: anchor.top - clip.top - popoverGap - popoverMargin,
      down: clip.bottom - anchor.bottom - popoverGap - popoverMargin,
    };
    const other = preferred === "up" ? "down" : "up";
    const isTight = element.offsetHeight > room[preferred] && room[other] > room[preferred];
    const chosen = direction ?? (isTight ? other : preferred);
    setDirection(chosen);
    setHeight(Math.floor(room[chosen]));
  });
  return { direction: direction ?? preferred, height };
}

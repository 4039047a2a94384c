import type { WheelEvent } from "react";

/** For a row that goes on beyond its edges: an ordinary wheel moves along it. */
export function scrollSideways({ deltaX, deltaY, currentTarget }: WheelEvent<Element>): void {
  if (Math.abs(deltaY) <= Math.abs(deltaX)) return;
  currentTarget.scrollBy({ left: isRightToLeft(currentTarget) ? -deltaY : deltaY, behavior: "instant" });
}

export const isRightToLeft = (element: Element): boolean => getComputedStyle(element).direction === "rtl";

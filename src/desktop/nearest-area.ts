import type { Point } from "./computer-facilities.ts";
import type { Area } from "./desktop.ts";

/** The area that contains the point, or else lies closest to it. */
export function nearestArea<Found extends Area>(areas: readonly Found[], point: Point): Found | undefined {
  const distance = ({ x, y, width, height }: Area) =>
    Math.hypot(
      Math.max(x - point.x, 0, point.x - (x + width - 1)),
      Math.max(y - point.y, 0, point.y - (y + height - 1)),
    );
  return [...areas].sort((one, other) => distance(one) - distance(other))[0];
}

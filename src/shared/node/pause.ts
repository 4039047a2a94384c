import { setImmediate } from "node:timers/promises";

const shareMs = 5;
let lastInLine: Promise<void> = Promise.resolve();

/**
 * For long loops: returns a function that yields to the event loop once the loop has used its time slice.
 * Concurrent loops resume one at a time, so that their slices don't add up.
 */
export function createYielder(): () => Promise<void> {
  let since = Number.NEGATIVE_INFINITY;
  return async () => {
    if (performance.now() - since < shareMs) return;
    lastInLine = lastInLine.then(() => setImmediate());
    await lastInLine;
    since = performance.now();
  };
}

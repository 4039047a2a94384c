import { setImmediate } from "node:timers/promises";

const shareMs = 5;
let lastInLine: Promise<void> = Promise.resolve();

/**
 * For long loops: a function that lets everything else have its turn when the loop has taken its share of
 * time. Loops that run side by side go on one at a time, so that their shares don't add up.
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

/*
 * Checks how far one frame advances the shown text, including the edge cases.
 */
import { expect, test } from "vitest";
import { nextShownLength } from "./use-revealed-text.ts";

const long = "x".repeat(10_000);

// With 10,000 hidden, the rate is 10,000 / 500 = 20 a millisecond: 320 in 16 ms, and 1,280 at the
// cap of 64 ms.
test.each([
  ["at least one character a frame", long.slice(0, 11), 10, 1, 11],
  ["a five-hundredth of what is hidden for each millisecond", long, 0, 16, 320],
  ["a long pause counts as a short one", long, 0, 5_000, 1_280],
  ["a text that became shorter is shown whole", "short", 9, 16, 5],
  ["a character of two code units appears at once", "🙂🙂", 0, 1, 2],
])("%s", (_, text, shown, elapsedMs, expected) => {
  expect(nextShownLength(text, shown, elapsedMs)).toBe(expected);
});

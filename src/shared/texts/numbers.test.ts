/*
 * Checks one count from each range of sizes that is shortened or rounded differently.
 */
import { expect, test } from "vitest";
import { formatTokens } from "./numbers.ts";

test.each([
  [999, "999"],
  [1_500, "1.5K"],
  [150_400, "150K"],
  [2_500_000, "2.5M"],
  [1_234_567_890, "1.23B"],
])("%i tokens are %s", (count, text) => {
  expect(formatTokens(count)).toBe(text);
});

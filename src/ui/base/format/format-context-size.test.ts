/*
 * Checks the short forms, including 999,999, which stays below the step to millions as "1000K".
 */
import { expect, test } from "vitest";
import { formatContextSize } from "./format-context-size.ts";

test.each([
  [null, ""],
  [131_072, "128K"],
  [100_000, "100K"],
  [999_999, "1000K"],
  [1_048_576, "1M"],
  [1_500_000, "1.5M"],
])("%s tokens are %j", (tokens, text) => {
  expect(formatContextSize(tokens)).toBe(text);
});

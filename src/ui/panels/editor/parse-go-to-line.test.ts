/*
 * Runs a table of typed texts through the parser for a file of 40 lines, covering plain, clamped
 * and refused input.
 */
import { expect, test } from "vitest";
import type { Position } from "./editor-place.ts";
import { parseGoToLine } from "./parse-go-to-line.ts";

// "999:5000" is clamped on both counts, to the last line and to the column limit, while zero and
// leftover colons give undefined.
test.each<readonly [string, Position | undefined]>([
  ["12", { line: 12, column: 1 }],
  [" 12:7 ", { line: 12, column: 7 }],
  ["999:5000", { line: 40, column: 1000 }],
  ...["", "12:", "0", "1:0", "-3", "12:7:1"].map((text) => [text, undefined] as const),
])("%j in a file of 40 lines leads to %j", (text, position) => {
  expect(parseGoToLine(text, 40)).toEqual(position);
});

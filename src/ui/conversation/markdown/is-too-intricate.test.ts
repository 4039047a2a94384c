/*
 * Checks both sides of the limits: texts that must be refused, and long but ordinary ones that
 * must pass.
 */
import { expect, test } from "vitest";
import { isTooIntricate } from "./is-too-intricate.ts";

/**
 * The rows are given as they stand, so they can be shorter than the head. With 1,000 columns and
 * 1,000 rows of "|", about 6,000 characters count as over a million cells.
 */
const table = (columns: number, rows: number, row: string) =>
  ["|a".repeat(columns), "|-".repeat(columns), ...Array(rows).fill(row)].join("\n");
const lines = (count: number, line: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index)).join("\n");

test.each([
  ["a table with a million cells", table(1_000, 1_000, "|")],
  ["emphasis that never ends", "*a_ ".repeat(30_000)],
  ["underlined headings without a gap", "a\n=\n".repeat(2_000)],
  ["addresses without end", "ada@example.com ".repeat(5_000)],
  ["nested brackets", `${"[".repeat(10_000)}a${"]".repeat(10_000)}`],
  ["lists in lists", `${"- ".repeat(10_000)}a`],
  ["quotes in quotes", `${">".repeat(10_000)}a`],
  ["lists that are indented ever further", lines(400, (index) => `${"  ".repeat(index)}- a`)],
])("%s would block the window", (_, text) => expect(isTooIntricate(text)).toBe(true));

// These come near the limits without crossing them: the paragraph has 5 marks on each of 500
// lines, 2,500 of the 4,000 allowed, and the small table counts 20 cells in 22 characters.
test.each([
  ["a long table", table(8, 5_000, "| **a** | b_c | [d](e) | f | g | h | i | j |")],
  ["a table with empty cells", `|a|b|c|\n|-|-|-|\n${"|\n".repeat(3)}`],
  ["a long list", lines(5_000, (index) => `${index}. **Step** with \`code\` and [a link](b.md)`)],
  ["a long paragraph", lines(500, () => "Some **words** with _stress_ and snake_case.")],
  ["a ruler", "-".repeat(500)],
])("%s is read as Markdown", (_, text) => expect(isTooIntricate(text)).toBe(false));

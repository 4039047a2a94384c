/*
 * Checks that parsing in portions gives the same value as the original, and that a truncated text
 * is refused.
 */
import { expect, test } from "vitest";
import { parseInTurns } from "./parse-in-turns.ts";

/**
 * Brackets, commas, quotes and backslashes inside strings must not be taken for structure.
 */
const values = [
  {
    summary: { id: "1", tags: ["a", "b"] },
    items: [{ text: 'A "word", [a list], {a record} \\' }, { n: [1, [2]] }],
  },
  { '"items"': ["\\", '\\"', "ş😀", "", null, -1.5e3, true, {}, []], empty: [], text: "items", none: {} },
  { a: "x", b: [[1, 2], [3]], c: ["]"], d: 1 },
  {},
  [[1], [2]],
  "text",
];

test.each(values)("%j is parsed as it was, wherever it is cut", async (value) => {
  for (const json of [JSON.stringify(value), JSON.stringify(value, null, 2)]) {
    // With 1 byte a list is cut after each entry; 1,000 exceeds these texts, which are then parsed
    // whole.
    for (const size of [1, 8, 1_000]) expect(await parseInTurns(Buffer.from(json), size)).toEqual(value);
  }
});

test("an incomplete file is refused", async () => {
  const json = Buffer.from(JSON.stringify(values[0]));
  for (let length = 0; length < json.length; length++) {
    await expect(parseInTurns(json.subarray(0, length), 1)).rejects.toThrow(SyntaxError);
  }
});

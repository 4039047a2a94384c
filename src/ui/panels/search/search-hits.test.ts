import { expect, test } from "vitest";
import { splitAtMatch } from "./search-hits.ts";

test.each([
  ["  the Price, the price", "price", ["the ", "Price", ", the price"]],
  ["f(a[0])", "(a[", ["f", "(a[", "0])"]],
  ["İİ price", "price", ["İİ ", "price", ""]],
  ["a long way before the price", "price", ["…y before the ", "price", ""]],
  ["cut off before it", "price", ["cut off before it", "", ""]],
])("%j is split at %j", (line, query, parts) => {
  expect(splitAtMatch(line, query)).toEqual(parts);
});

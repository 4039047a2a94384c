/*
 * Checks the order, the limit, the handling of blanks and matches with gaps.
 */
import { expect, test } from "vitest";
import { filterPaths } from "./path-search.ts";

test("the best come first, shorter ones among equals, and no more than wanted", () => {
  const paths = ["a/p/p.md", "app/index.ts", "lib/mapper.md", "x/long/app.md", "none", "docs/App.txt"];
  // For "app" the scores are 3, 4, 51, 200 and 502; "none" doesn't match.
  const best = ["x/long/app.md", "docs/App.txt", "lib/mapper.md", "app/index.ts", "a/p/p.md"];
  expect(filterPaths(paths, "app")).toEqual(best);
  expect(filterPaths(paths, "A pp", 2)).toEqual(best.slice(0, 2));
  expect(filterPaths(paths, "  ", 2)).toEqual(paths.slice(0, 2));
  expect(filterPaths(["docs/a.md", "docs/z.txt"], "docsmd")).toEqual(["docs/a.md"]);
});

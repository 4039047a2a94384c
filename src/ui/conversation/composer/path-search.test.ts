import { expect, test } from "vitest";
import { filterPaths, fuzzyPathScore } from "./path-search.ts";

test.each([
  ["src/app.md", "app", 3],
  ["docs/App.txt", "app", 4],
  ["lib/mapper.md", "app", 51],
  ["app/index.ts", "app", 200],
  ["docs/a.md", "docsmd", 503],
  ["docs/a.md", "do cs", 200],
  ["docs/a.md", "", 0],
  ["docs/a.md", "docz", -1],
])("%s for %j", (path, query, score) => {
  expect(fuzzyPathScore(path, query)).toBe(score);
});

test("the best come first, shorter ones among equals, and no more than wanted", () => {
  const paths = ["lib/mapper.md", "x/long/app.md", "none", "docs/App.txt", "src/app.md", "a/p/p.md"];
  expect(filterPaths(paths, "app")).toEqual([
    "src/app.md",
    "x/long/app.md",
    "docs/App.txt",
    "lib/mapper.md",
    "a/p/p.md",
  ]);
  expect(filterPaths(paths, "app", 2)).toEqual(["src/app.md", "x/long/app.md"]);
  expect(filterPaths(paths, "  ", 2)).toEqual(paths.slice(0, 2));
});

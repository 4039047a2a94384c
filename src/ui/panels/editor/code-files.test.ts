/*
 * Pins down which paths offer code navigation and how an absolute path becomes project-relative,
 * including mixed case, backslashes, dot files, doubled slashes, parent steps, sibling folders
 * with a common prefix and an empty root.
 */
import { expect, test } from "vitest";
import { isCodeNavigable, pathInsideRoot } from "./code-files.ts";

test.each([
  ["src/App.TSX", true],
  ["src\\app.mjs", true],
  ["src/.ts", false],
  ["notes.md", false],
  ["src/app.", false],
  ["ts", false],
  [undefined, false],
])("definitions are looked up in %s: %s", (path, expected) => {
  expect(isCodeNavigable(path)).toBe(expected);
});

test.each([
  ["/site/src//a.ts", "/site/", "src/a.ts"],
  ["/site", "/site", undefined],
  ["/site/../etc/passwd", "/site", undefined],
  ["/sites/a.ts", "/site", undefined],
  ["/a.ts", "", undefined],
])("%s in %s is %s", (path, root, expected) => {
  expect(pathInsideRoot(path, root)).toBe(expected);
});

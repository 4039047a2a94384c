/*
 * Checks that the usual folders are appended to a colon-separated path, and that Windows paths
 * stay unchanged.
 */
import { expect, test } from "vitest";
import { extendSearchPath } from "./search-path.ts";

test("the usual folders follow the person's own, each once", () => {
  // The empty entry disappears, and `/bin` keeps its first place.
  expect(extendSearchPath("/mine::/bin:/mine", "linux")).toBe(
    "/mine:/bin:/opt/homebrew/bin:/usr/local/bin:/usr/bin:/usr/sbin:/sbin",
  );
  expect(extendSearchPath("C:\\Windows;C:\\Tools", "win32")).toBe("C:\\Windows;C:\\Tools");
});

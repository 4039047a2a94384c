/*
 * Checks that a leading path of several parts is cut to its last one, while single-part paths and
 * titles with a later path stay whole.
 */
import { expect, test } from "vitest";
import { shortenPathTitle } from "./shorten-path-title.ts";

test.each([
  ["~/notes.md", "notes.md"],
  ["/etc/hosts", "hosts"],
  ["/single", "/single"],
  ["fix /tmp/a/b", "fix /tmp/a/b"],
  ["/srv/code/app fix the login", "app fix the login"],
  ["$HOME/a/b.txt\nexplain", "b.txt\nexplain"],
  ["/srv/code/app/src/ is broken", "src/ is broken"],
  ["/single/", "/single/"],
  ["/", "/"],
])("%j is shown as %j", (title, shown) => {
  expect(shortenPathTitle(title)).toBe(shown);
});

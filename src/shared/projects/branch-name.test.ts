/*
 * Runs a table of names through isValidBranchName. Blanks around a name are trimmed away while one
 * inside refuses it, and 241 letters are one more than the limit.
 */
import { expect, test } from "vitest";
import { isValidBranchName } from "./branch-name.ts";

test.each([
  ["feature/new-ui", true],
  [" trimmed ", true],
  ["ığüş", true],
  ["a.b@c", true],
  ["", false],
  ["@", false],
  ["-d", false],
  ["/a", false],
  ["a/", false],
  ["a//b", false],
  ["a..b", false],
  ["a/.b", false],
  ["a./b", false],
  ["a.lock/b", false],
  ["a b", false],
  ["a\tb", false],
  ["a@{1}", false],
  ["a:b", false],
  ["a*", false],
  ["a\\b", false],
  ["a".repeat(241), false],
])("%j can be a branch: %s", (name, expected) => {
  expect(isValidBranchName(name)).toBe(expected);
});

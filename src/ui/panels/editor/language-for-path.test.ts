/*
 * Checks names whose language is easily mistaken: without an extension, in capitals, or under a
 * folder with a dot.
 */
import { expect, test } from "vitest";
import { languageForPath } from "./language-for-path.ts";

test.each([
  ["build/Dockerfile", "dockerfile"],
  [".env.production", "ini"],
  ["src/App.TSX", "typescript"],
  ["site.css/Makefile", "plaintext"],
  ["constructor", "plaintext"],
])("%s is read as %s", (path, language) => {
  expect(languageForPath(path)).toBe(language);
});

/*
 * Compares compileGlob with regular expressions built from the same globs, over every short glob
 * and path, then checks choices in braces and a pattern with many stars.
 */
import { expect, test } from "vitest";
import { compileGlob } from "./glob.ts";

/** Every text of up to `length` characters. */
function texts(alphabet: string, length: number): readonly string[] {
  if (length === 0) return [""];
  const shorter = texts(alphabet, length - 1);
  // Only the longest texts grow by a character, so no text comes twice: "ab/" with length 5 gives
  // 1 + 3 + 9 + 27 + 81 + 243 = 364 texts.
  const longest = shorter.filter((text) => text.length === length - 1);
  return [...shorter, ...longest.flatMap((text) => alphabet.split("").map((character) => text + character))];
}

const expressions: Readonly<Record<string, string>> = {
  "**/": "(?:.*/)?",
  "**": ".*",
  "*": "[^/]*",
  "?": "[^/]",
};

test("all short globs match what their regular expressions match", () => {
  const paths = texts("ab/", 5);
  const differences = texts("a/*?", 5).flatMap((glob) => {
    // The double star is tried first, as in parse, so "***" becomes ".*[^/]*".
    const expression = glob.replace(/\*\*\/?|[*?]/g, (wildcard) => expressions[wildcard] ?? "");
    const [exact, below] = [new RegExp(`^${expression}$`), new RegExp(`^${expression}(?:/.*)?$`)];
    const [matches, matchesBelow] = [compileGlob(glob), compileGlob(glob, { matchesBelow: true })];
    return paths
      .filter((path) => matches(path) !== exact.test(path) || matchesBelow(path) !== below.test(path))
      .map((path) => `${glob} on ${path}`);
  });
  expect(differences).toEqual([]);
});

test.each([
  ["**/*.{ts, tsx}", "src/ui/a.tsx", true],
  ["**/*.{ts, tsx}", "a.ts", true],
  ["**/*.{ts, tsx}", "a.css", false],
  ["{a*}.ts", "a*.ts", true],
  ["{a*}.ts", "ab.ts", false],
  ["a{}b{", "a{}b{", true],
])("with choices, %s matches %s: %s", (glob, path, expected) => {
  expect(compileGlob(glob, { hasChoices: true })(path)).toBe(expected);
});

// Both paths contain "a", the first of the equally long literals, so the quick rejection lets them
// through and the states have to be followed.
test("a pattern made to take for ever is answered", () => {
  const matches = compileGlob(`${"*a".repeat(70)}*b`);
  expect(matches(`b${"a".repeat(4000)}`)).toBe(false);
  expect(matches(`${"a".repeat(4000)}b`)).toBe(true);
});

/*
 * Pins down where a mention starts and ends, which known paths a text names, and how rules and
 * files share the list of options.
 */
import { expect, test } from "vitest";
import { detectMention, knownFiles, mentionedFiles, mentionOptions } from "./mentions.ts";

test.each([
  ["@", 1, { start: 0, query: "" }],
  ["see @gu", 7, { start: 4, query: "gu" }],
  ["see @guide", 7, { start: 4, query: "gu" }],
  ["line\n@a", 7, { start: 5, query: "a" }],
  ["me@example", 10, undefined],
  ["@guide and", 10, undefined],
  ["@a@b", 4, undefined],
  ["plain", 3, undefined],
  ["@a", 0, undefined],
])("the mention in %j with the caret at %i", (text, caret, mention) => {
  expect(detectMention(text, caret)).toEqual(mention);
});

/**
 * "docs/my" and "read me" are also the beginnings of longer paths, so the cases below show that
 * the longest known path wins and a shorter one is the fallback.
 */
const files = knownFiles(["src/a.ts", "docs/my guide.md", "docs/my", "read me", "read me first.md"]);

test.each([
  ["@src/a.ts and @src/a.ts, @src/b.ts", ["src/a.ts"]],
  ["look at @docs/my guide.md now", ["docs/my guide.md"]],
  ["@docs/my plan\n@src/a.ts", ["docs/my", "src/a.ts"]],
  ["@read me first.md", ["read me first.md"]],
  ["@read me first", ["read me"]],
  ["me@src/a.ts", []],
  ["@src/a.tsx", []],
])("the files that %j mentions", (text, paths) => {
  expect(mentionedFiles(text, files)).toEqual(paths);
});

test("some rules come first, then files", () => {
  const rules = Array.from({ length: 12 }, (_, index) => ({
    name: `Rule ${index}`,
    mode: "manual" as const,
  }));
  // Only the first path contains "rules"; the names "Rule 0" to "Rule 11" don't.
  const paths = ["src/rules.ts", "a.ts", "b.ts", "c.ts", "d.ts", "e.ts"];
  const kinds = (query: string) => mentionOptions(query, rules, paths).map(({ kind }) => kind);
  // All twelve rules match, four stay, and the files fill the other four of eight places.
  expect(kinds("")).toEqual(["rule", "rule", "rule", "rule", "file", "file", "file", "file"]);
  expect(kinds("rules")).toEqual(["file"]);
});

/*
 * Checks stripMarkdown on small samples: code blocks and pictures vanish, link texts stay, an
 * unclosed fence swallows the rest, and underscores inside a word survive.
 */
import { expect, test } from "vitest";
import { stripMarkdown } from "./plain-speech.ts";

test.each([
  ["# Done\n\nI **ran** `npm test` and _all_ passed.", "Done I ran npm test and all passed."],
  ["Before\n\n```ts\nconst a = 1;\n```\n\nafter", "Before after"],
  ["Not closed:\n```ts\nconst a = 1;", "Not closed:"],
  ["- [notes](https://example.org)\n- ![chart](a.png) ~~old~~", "notes old"],
  ["1. one\n2. two", "one two"],
  ["| a | b |", "a b"],
  ["snake_case_name stays", "snake_case_name stays"],
])("%j is read aloud as %j", (text, expected) => {
  expect(stripMarkdown(text)).toBe(expected);
});

/*
 * Checks the formatter from template to finished text: first the syntax and its fallbacks in
 * English, then the choice of plural branches in other languages, then number formats.
 */
import { expect, test } from "vitest";
import { formatMessage, type MessageParameters } from "./format-message.ts";
import type { LocaleCode } from "./locales.ts";

const files = "{count, plural, =0 {no file} one {# file} other {# files}}";

// Several rows pin what happens without a match. For 5, English selects "other", which that text
// lacks, so the result is empty. A "number" argument is rounded to three decimals, while a plain
// one is written with all its digits.
test.each<[string, MessageParameters, string]>([
  ["Hello { name }", { name: "Ada" }, "Hello Ada"],
  ["Hello { name }", {}, "Hello {name}"],
  ["{a}{b}{c}", { a: 0, b: false, c: "" }, "0false"],
  ["{size, number} {size}", { size: 1234.5678 }, "1,234.568 1234.5678"],
  ["{size, number} {none, number}", { size: "big" }, "big 0"],
  [files, { count: 0 }, "no file"],
  [files, { count: 1 }, "1 file"],
  [files, { count: 12000 }, "12,000 files"],
  [files, {}, "no file"],
  ["{count, plural, one {one} few {few}}", { count: 5 }, ""],
  ["{days, plural, other {{days} days in {app}}}", { days: 12000, app: "Mail" }, "12000 days in Mail"],
  ["{kind, select, a {A#} other {else}}", { kind: "a" }, "A#"],
  ["{kind, select, a {A} other {else}}", { kind: "b" }, "else"],
  ["{kind, select, a {A}}", {}, ""],
  ["{name, date, short}", { name: "today" }, "today"],
  ["it''s '{name}' and don't", { name: "x" }, "it's {name} and don't"],
  ["{n, plural, one {'#' is #} other {dall'elenco #}}", { n: 1 }, "# is 1"],
  ["{n, plural, one {dall'elenco} other {dall'elenco #}}", { n: 3 }, "dall'elenco 3"],
  ["a { b } c } d {", { b: 1 }, "a 1 c } d {"],
  ["", {}, ""],
])("%j with %j reads %j", (text, parameters, expected) => {
  expect(formatMessage(text, "en", parameters)).toBe(expected);
});

// Integers alone do not cover Russian: 1.5 takes "other", which none of the whole numbers here
// reach.
test.each<[LocaleCode, number, string]>([
  ["ru", 1, "one"],
  ["ru", 2, "few"],
  ["ru", 11, "many"],
  ["ru", 21, "one"],
  ["ru", 1.5, "other"],
  ["ar", 0, "zero"],
  ["ar", 2, "two"],
  ["pt", 0, "one"],
  ["ja", 1, "other"],
])("in %s the number %d takes the branch %s", (locale, count, branch) => {
  const names = ["zero", "one", "two", "few", "many", "other"];
  // Each branch contains its own name, so the output tells which plural category was selected.
  const text = `{count, plural, ${names.map((name) => `${name} {${name}}`).join(" ")}}`;
  expect(formatMessage(text, locale, { count })).toBe(branch);
});

// The locale changes only the grouping of the number; the words come from the template.
test("numbers are written as the language writes them", () => {
  expect(formatMessage(files, "de", { count: 12000 })).toBe("12.000 files");
});

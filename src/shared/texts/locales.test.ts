/*
 * Follows the choice of a language from the host's settings or a list of tags to a supported code,
 * and checks the labels of the picker.
 */
import { expect, test } from "vitest";
import type { Host } from "../system/platform.ts";
import { languageOptions, matchLocale, resolveLocale, systemLanguages } from "./locales.ts";

// "constructor" is a name that every plain object inherits; it must not pass for a language, so
// English is the result.
test.each([
  [["pt-BR"], "pt"],
  [["zh_Hant_TW"], "zh"],
  [["", " EN "], "en"],
  [["nl", "fr-CA", "de"], "fr"],
  [["nl", "constructor"], "en"],
])("the languages %j lead to %s", (tags, expected) => {
  expect(matchLocale(tags)).toBe(expected);
});

test("a chosen language goes before those of the system", () => {
  expect(resolveLocale("de", ["fr"])).toBe("de");
  expect(resolveLocale("system", ["fr"])).toBe("fr");
});

// An empty LC_ALL is passed over in favour of LANG, whose encoding suffix is cut off.
test.each<[Host, readonly string[]]>([
  [{ process: { env: { LC_ALL: "", LANG: "de_DE.UTF-8" } } }, ["de-DE"]],
  [{ process: { env: { TAVRINO_LOCALE: "tr", LANG: "de_DE.UTF-8" } } }, ["tr"]],
  [{ process: { env: {} } }, ["en"]],
  [{ navigator: { languages: ["fr", "de"], language: "fr" } }, ["fr", "de"]],
  [{ navigator: { languages: [], language: "it" } }, ["it"]],
])("%j prefers %j", (host, expected) => {
  expect(systemLanguages(host)).toEqual(expected);
});

// Turkish shows that capitalizing follows the interface language: "i" becomes "İ".
test("the picker names every language in the language of the interface", () => {
  const labels = Object.fromEntries(languageOptions("tr").map(({ value, label }) => [value, label]));
  expect(Object.keys(labels)).toHaveLength(14);
  expect(labels).toMatchObject({ en: "İngilizce", tr: "Türkçe" });
});

/*
 * Runs the checks over the real catalogues and also over small or altered ones, where a known
 * fault must show up. A further test compares the generated argument types with the file on disk.
 * A failure can therefore come from a translation or an outdated file as well as from the code of
 * the checks.
 */
import { readFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { englishCatalogue, flattenCatalog } from "../../src/shared/texts/catalogue.ts";
import type { LocaleCode } from "../../src/shared/texts/locales.ts";
import { checkCatalogue } from "./catalogue-faults.ts";
import { checkLanguage } from "./check.ts";
import { englishFaults } from "./english-faults.ts";
import { type LanguageRules, listLanguages } from "./language-files.ts";
import { argumentTypes } from "./write-argument-types.ts";

/**
 * Without the optional fields the strictest case applies: plurals are demanded and the layout is
 * compared.
 */
const noRules: LanguageRules = { forbidden: [], sameAsEnglish: [] };

// The languages are awaited at the top level because `test.each` needs its rows before a test
// runs. A new language folder thus gets its test without a change here.
test.each(await listLanguages())("no text in %s breaks a rule", async (locale) => {
  // Only faults are asserted; keys that still lack a translation don't fail this test.
  expect((await checkLanguage(locale)).faults).toEqual([]);
});

// `undefined` removes the key. Removing the general text of `revealInFinder` is noticed through
// its variants, which then have nothing to fall back on.
test.each<[string, string | undefined, string]>([
  ["linux.wb.common.revealInFinder", "Show in Finder", "speaks of a Mac on Linux"],
  ["wb.tabBar.newTabShortcut", "New tab (Ctrl+T)", "names no key of the Mac"],
  ["settings.api.keys.keywords", "API key", "has search words in capitals"],
  ["wb.common.revealInFinder", undefined, "has no text for other systems"],
  ["win.settings.data.disk.cleanedToast", "Moved to the Recycle Bin.", "takes other arguments on Windows"],
  ["win.wb.common.revealInFinder", "Show in Finder", "speaks of a Mac on Windows"],
])("the English text %s as %j is told: %s", (key, text, expected) => {
  // Works on a copy, so a change for one row can't reach the catalogue that the other rows start
  // from.
  const changed = new Map(englishCatalogue());
  if (text === undefined) changed.delete(key);
  else changed.set(key, text);
  // The lines are joined and searched, as one change to the full catalogue may cause more than one
  // fault.
  expect(englishFaults(changed).join("\n")).toContain(expected);
});

test("the types of the arguments are those of the English texts", async () => {
  // The file is read as text and not imported, since the comparison is about the exact source,
  // down to spaces and line ends.
  const written = await readFile(new URL("../../src/locales/en/arguments.ts", import.meta.url), "utf8");
  expect(written, "run `npm run texts`").toBe(argumentTypes());
});

const files = "{count, plural, one {# file} other {# files}}";

// The last column holds a fragment for each expected fault. In "Hallo {name" the open brace stays
// plain text, so the argument is lost too and two faults are due. The Russian rows show that `one`
// and `other` aren't enough where "few" and "many" exist.
test.each<[LocaleCode, string, string, readonly string[]]>([
  ["de", files, "{count, plural, one {# Datei} other {# Dateien}}", []],
  ["ja", files, "{count, plural, other {#}}", []],
  ["ru", files, "{count} файлов", ["has no plural"]],
  ["ru", files, "{count, plural, other {#}}", ['branch "one"', 'branch "few"', 'branch "many"']],
  ["de", "Save", "Save", ["is the English text"]],
  ["ru", files, "{count, plural, one {#} other {#}}", ['lacks the branch "few"', 'lacks the branch "many"']],
  ["de", files, "{count, plural, one {#} few {#} other {#}}", ['has the branch "few"']],
  ["de", files, "{count, plural, one {#}}", ['has no branch "other"']],
  ["de", "Hi {name}", "Hallo {Name}", ["takes other arguments than name"]],
  ["de", "Hi {name}", "Hallo {name", ["takes other arguments", "has a brace without its match"]],
  ["it", "Hi {name}", "Nome dell'{name}", ["quotes with an apostrophe", "brace", "arguments"]],
  ["de", "Loading…", "Lädt...", ["has three full stops", "differs in its ellipsis"]],
  ["de", "Find (⌘F) or (⌘⇧F)", "(⌘⇧F), (⌘F)", []],
  ["de", "Find (⌘F)", "Suchen (Strg+F)", ["names other keys"]],
  ["de", " · no key", "· kein Schlüssel ", ["begins with other white space", "ends with white space"]],
  ["de", "Quit Tavrino", "Beenden", ['differs in "Tavrino"']],
])("in %s, %j as %j is told: %j", (locale, english, text, expected) => {
  // Both catalogues hold the single key `core.text`, so a text is compared with its original and
  // no key is missing.
  const catalogue = (content: string) => flattenCatalog({ core: { text: content } });
  const { faults } = checkCatalogue(locale, catalogue(text), catalogue(english), noRules);
  // The length must match as well, or an unexpected extra fault would go unnoticed.
  expect(faults).toHaveLength(expected.length);
  for (const part of expected) expect(faults.join("\n")).toContain(part);
});

test("what a language lacks is missing, and what English lacks is a fault", () => {
  const english = flattenCatalog({ core: { a: "A" }, win: { core: { b: "B" } } });
  const german = flattenCatalog({ core: { c: "C" }, linux: { core: { a: "Ä" } } });
  // `linux.core.a` is no fault, as its base is in English, yet it doesn't fill the gap at
  // `core.a`. The order of `missing` follows the English keys, each followed by its base key.
  expect(checkCatalogue("de", german, english, noRules)).toEqual({
    faults: ["de core.c: is no key of the English catalogue"],
    missing: ["core.a", "win.core.b", "core.b"],
  });
});

// The first three rows would bring a fault without their rule: an untranslated text, a missing
// plural and a lost leading space. The last shows a pattern at work on the text with its argument
// as "0".
test.each<[string, string, Partial<LanguageRules>, readonly string[]]>([
  ["Terminal", "Terminal", { sameAsEnglish: ["core.text"] }, []],
  [files, "{count} dosya", { mayOmitPlurals: true }, []],
  [" (development)", "（开发版）", { ownLayout: ["core.text"] }, []],
  [
    "Open “{name}”",
    '"{name}" öffnen',
    { forbidden: [{ pattern: '"', reason: "has straight quotes" }] },
    ["has straight quotes"],
  ],
])("a language's own rules judge %j as %j", (english, text, rules, expected) => {
  const catalogue = (content: string) => flattenCatalog({ core: { text: content } });
  // The row's rules are spread last and so replace the empty defaults.
  const { faults } = checkCatalogue("tr", catalogue(text), catalogue(english), { ...noRules, ...rules });
  expect(faults).toEqual(expected.map((fault) => `tr core.text: ${fault}`));
});

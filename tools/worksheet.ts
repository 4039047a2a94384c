/*
 * Gives a translator numbered English texts and merges the answers into the language's files. The
 * number is a key's place in a list stored per language, which show, take and review all read and
 * extend through numberedKeys, so a sheet printed earlier still fits. Texts that can be derived
 * are left out of show and filled in by take, which then checks the language.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { baseKeyOf, type Catalogue, englishCatalogue } from "../src/shared/texts/catalogue.ts";
import { isSupportedLocale, type LocaleCode } from "../src/shared/texts/locales.ts";
import { fixedTexts } from "./locales/catalogue-faults.ts";
import { checkLanguage } from "./locales/check.ts";
import {
  originalText,
  readCatalogue,
  readJson,
  readRules,
  writeCatalogue,
  writeJson,
  writeRules,
} from "./locales/language-files.ts";

const usage = `npm run worksheet -- LANGUAGE show [COUNT]   numbered English texts that the language still lacks
npm run worksheet -- LANGUAGE take FILE      takes lines of "NUMBER translation" or "KEY translation", and checks
npm run worksheet -- LANGUAGE review         a random tenth, and all texts about approvals, deletion and money

A line break is written \\n. "=" keeps the English text on purpose.`;

const english = englishCatalogue();

/** Lets a translator write only texts, never keys or JSON, and later only those that English has gained. */
export async function run([locale = "", action, value]: readonly string[]): Promise<void> {
  if (!isSupportedLocale(locale) || locale === "en") console.log(usage);
  else if (action === "show") await show(locale, Number(value ?? 400));
  else if (action === "take" && value) await take(locale, await readFile(value, "utf8"));
  else if (action === "review") await review(locale);
  else console.log(usage);
}

async function show(locale: LocaleCode, count: number): Promise<void> {
  const [catalogue, keys] = await Promise.all([readCatalogue(locale), numberedKeys(locale)]);
  const missing = [...english.keys()].filter(
    (key) => !catalogue.has(key) && !fixedTexts.has(key) && !twinOf(key),
  );
  let lastGroup = "";
  for (const key of missing.slice(0, count)) {
    const dot = key.lastIndexOf(".");
    if (key.slice(0, dot) !== lastGroup) console.log(`# ${key.slice(0, dot)}`);
    lastGroup = key.slice(0, dot);
    // A variant of a base key also shows the base key's translation, if there is one, as a hint.
    const general = key === baseKeyOf(key) ? undefined : catalogue.get(baseKeyOf(key));
    console.log(`${keys.indexOf(key)} ${key.slice(dot + 1)}: ${oneLine(english.get(key))}`);
    if (general) console.log(`   (on the Mac: ${oneLine(general)})`);
  }
  console.log(`${Math.max(0, missing.length - count)} more are missing.`);
}

async function take(locale: LocaleCode, sheet: string): Promise<void> {
  const [known, keys, rules] = await Promise.all([
    readCatalogue(locale),
    numberedKeys(locale),
    readRules(locale),
  ]);
  // Starting from the known texts lets a sheet cover just a part of the language.
  const catalogue = new Map(known);
  const sameAsEnglish = new Set(rules.sameAsEnglish);
  for (const line of sheet.split("\n").filter((each) => each.trim())) {
    const [, name = "", given = ""] = /^(\S+)\s+(.*)$/.exec(line.trim()) ?? [];
    // A name of digits only is a place in the list: "12" means keys[12]. Anything else is taken as
    // the key itself.
    const key = /^\d+$/.test(name) ? (keys[Number(name)] ?? "") : name;
    const original = originalText(english, key);
    if (original === undefined) {
      console.log(`Not taken, no such text: ${line}`);
      continue;
    }
    if (given === "=") sameAsEnglish.add(key);
    // Trimming and the pattern drop leading spaces, so those of the English are put back: for "
    // and more", the answer "und mehr" is stored as "  und mehr".
    const indent = /^ */.exec(original)?.[0];
    catalogue.set(key, given === "=" ? original : indent + given.replaceAll("\\n", "\n"));
  }
  await writeCatalogue(locale, withDerivedTexts(catalogue));
  // Keeps the mark only where the text still equals the English. A key marked "=" once and
  // translated later loses it, as does a key that English no longer has.
  const stillSame = [...english].filter(
    ([key, text]) => sameAsEnglish.has(key) && catalogue.get(key) === text,
  );
  await writeRules(locale, { ...rules, sameAsEnglish: stillSame.map(([key]) => key) });

  const { faults, missing } = await checkLanguage(locale);
  for (const fault of faults) console.log(fault);
  console.log(`${faults.length} faults, ${missing.length} texts missing.`);
}

const sensitive =
  /approv|\ballow|\bdeny|denied|permission|full access|delet|trash|recycle|remov|revert|discard|overwrit|budget|\bcost|spend|balance|wallet|\bpa(?:y|id)|price|\bbill/i;

async function review(locale: LocaleCode): Promise<void> {
  const [catalogue, keys] = await Promise.all([readCatalogue(locale), numberedKeys(locale)]);
  for (const [key, text] of english) {
    // Keyword lists skip the test for sensitive words but can still come up in the random tenth.
    const isChosen = (sensitive.test(text) && !/keywords$/i.test(key)) || Math.random() < 0.1;
    if (isChosen && !twinOf(key))
      console.log(`${keys.indexOf(key)} ${oneLine(text)}\n  ${oneLine(catalogue.get(key))}`);
  }
}

/** Texts that nobody has to write: those that are the same in every language, or on Linux and Windows. */
function withDerivedTexts(catalogue: Catalogue): Catalogue {
  const all = new Map(catalogue);
  for (const [key, original] of english) {
    // A fixed text overrides whatever the sheet gave, and a Linux text follows its Windows twin.
    // If the twin has no translation yet, the key's own entry stays.
    const derived = fixedTexts.has(key) ? original : catalogue.get(twinOf(key) ?? "");
    if (derived !== undefined) all.set(key, derived);
  }
  return all;
}

function twinOf(key: string): string | undefined {
  // A Linux key has a twin only if the Windows key of the same base has identical English. Where
  // the wording differs, both need a translation.
  const twin = `win.${baseKeyOf(key)}`;
  return key.startsWith("linux.") && english.get(twin) === english.get(key) ? twin : undefined;
}

/** A key keeps its number while English gains and loses others. */
async function numberedKeys(locale: LocaleCode): Promise<readonly string[]> {
  const path = join(import.meta.dirname, `../build/worksheets/${locale}.json`);
  const stored = await readJson(path);
  // Stored keys come first and new ones go to the end; lost ones keep their place. With a, b, c
  // stored and a, c, d in English, the list becomes a, b, c, d, and c is still 2.
  const keys = [...new Set([...(Array.isArray(stored) ? stored : []), ...english.keys()])];
  await writeJson(path, keys);
  return keys;
}

/**
 * take reverses this escape. A missing text gives an empty line in review.
 */
const oneLine = (text = "") => text.replaceAll("\n", "\\n");

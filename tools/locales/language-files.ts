import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { errorCode } from "../../src/shared/errors.ts";
import {
  baseKeyOf,
  type Catalogue,
  englishCatalogue,
  flattenCatalog,
  namespaces,
} from "../../src/shared/texts/catalogue.ts";
import { isSupportedLocale, type LocaleCode } from "../../src/shared/texts/locales.ts";

const textsFolder = join(import.meta.dirname, "../../src/locales");
const rulesPath = (locale: LocaleCode) => join(import.meta.dirname, `rules/${locale}.json`);

const rulesSchema = z.strictObject({
  /** Regular expressions that no text may match, apart from the keys in `except`. */
  forbidden: z
    .array(
      z.strictObject({ pattern: z.string(), reason: z.string(), except: z.array(z.string()).optional() }),
    )
    .default([]),
  /** A noun after a number stays singular, so a text with a plural in English may be plain. */
  mayOmitPlurals: z.boolean().optional(),
  /** Keys whose layout or fixed names differ from the English text on purpose. */
  ownLayout: z.array(z.string()).optional(),
  /** Keys whose text is the English one on purpose. */
  sameAsEnglish: z.array(z.string()).default([]),
});

/** The rules for one language, from "rules/<code>.json". */
export type LanguageRules = z.infer<typeof rulesSchema>;

export const readRules = async (locale: LocaleCode): Promise<LanguageRules> =>
  rulesSchema.parse(await readJson(rulesPath(locale)));

export async function writeRules(locale: LocaleCode, rules: LanguageRules): Promise<void> {
  await writeJson(rulesPath(locale), rules);
}

export const listLanguages = async (): Promise<readonly LocaleCode[]> =>
  (await readdir(textsFolder)).filter(isSupportedLocale);

export async function readCatalogue(locale: LocaleCode): Promise<Catalogue> {
  const read = async (namespace: string) => [
    namespace,
    await readJson(join(textsFolder, locale, `${namespace}.json`)),
  ];
  return flattenCatalog(Object.fromEntries(await Promise.all(namespaces.map(read))));
}

/**
 * The English text that a translation is compared with. A language may word a text anew for one system where
 * English doesn't: the Trash of the Mac has another name in Chinese than that of Linux.
 */
export const originalText = (english: Catalogue, key: string): string | undefined =>
  english.get(key) ?? english.get(baseKeyOf(key));

type Texts = { [name: string]: Texts | string };

/** Writes the texts in the order of the English keys. Keys that English has lost are dropped. */
export async function writeCatalogue(locale: LocaleCode, catalogue: Catalogue): Promise<void> {
  const bundle: Texts = {};
  const english = englishCatalogue();
  for (const key of new Set([...english.keys(), ...catalogue.keys()])) {
    const text = catalogue.get(key);
    if (text === undefined || originalText(english, key) === undefined) continue;
    const names = key.split(".");
    let group = bundle;
    for (const name of names.slice(0, -1)) {
      group[name] ??= {};
      group = group[name] as Texts;
    }
    group[names.at(-1) ?? ""] = text;
  }
  for (const namespace of namespaces) {
    await writeJson(join(textsFolder, locale, `${namespace}.json`), bundle[namespace] ?? {});
  }
}

/** An empty record when there is no such file. */
export async function readJson(path: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(path, "utf8"));
  } catch (error) {
    if (errorCode(error) === "ENOENT") return {};
    throw error;
  }
}

export async function writeJson(path: string, value: unknown): Promise<void> {
  await mkdir(join(path, ".."), { recursive: true });
  await writeFile(path, `${JSON.stringify(value, null, 2)}\n`);
}

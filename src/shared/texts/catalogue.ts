import app from "../../locales/en/app.json";
import core from "../../locales/en/core.json";
import linux from "../../locales/en/linux.json";
import menu from "../../locales/en/menu.json";
import panel from "../../locales/en/panel.json";
import settings from "../../locales/en/settings.json";
import wb from "../../locales/en/wb.json";
import win from "../../locales/en/win.json";
import { isRecord } from "../is-record.ts";
import type { LocaleCode } from "./locales.ts";

const english = { app, core, menu, settings, wb, panel, win, linux };
export type EnglishBundle = typeof english;

export const namespaces = Object.keys(english) as readonly (keyof EnglishBundle)[];

/** The namespaces whose texts replace others on one system. The general texts speak of the Mac. */
export const overlays = { win32: "win", linux: "linux" } as const;

/** The key of the text that an overlay text replaces; any other key stays as it is. */
export const baseKeyOf = (key: string): string => key.replace(/^(?:win|linux)\./, "");

/** A language's texts by dotted key. */
export type Catalogue = ReadonlyMap<string, string>;

/** Makes "core.git.push" out of nested records; what is neither a text nor a record is left out. */
export function flattenCatalog(bundle: unknown): Catalogue {
  const texts = new Map<string, string>();
  const collect = (record: Record<string, unknown>, prefix: string) => {
    for (const [name, value] of Object.entries(record)) {
      if (typeof value === "string") texts.set(prefix + name, value);
      else if (isRecord(value)) collect(value, `${prefix}${name}.`);
    }
  };
  if (isRecord(bundle)) collect(bundle, "");
  return texts;
}

/**
 * English is always there, because it stands in for what another language lacks. The records are searched as
 * they are: flattening thousands of texts would delay the first paint.
 */
export function englishText(key: string): string | undefined {
  let found: unknown = english;
  for (const name of key.split(".")) found = isRecord(found) ? found[name] : undefined;
  return typeof found === "string" ? found : undefined;
}

/** All English texts, for the tools that compare languages. */
export function englishCatalogue(): Catalogue {
  englishTexts ??= flattenCatalog(english);
  return englishTexts;
}
let englishTexts: Catalogue | undefined;

const loaded = new Map<LocaleCode, Catalogue>();

/** Undefined for English, and until the language has been loaded. */
export const loadedCatalogue = (locale: LocaleCode): Catalogue | undefined => loaded.get(locale);

/**
 * Each language is a separate chunk, so that a window loads one and not all fourteen. A missing text is shown
 * in English.
 */
export async function loadCatalogue(locale: LocaleCode): Promise<void> {
  if (locale === "en" || loaded.has(locale)) return;
  const load = async (namespace: string): Promise<unknown> => {
    const file: { default: unknown } = await import(`../../locales/${locale}/${namespace}.json`);
    return file.default;
  };
  const files = await Promise.allSettled(namespaces.map(load));
  const missing = files.find((file) => file.status === "rejected");
  if (missing) console.warn(`Not all texts for "${locale}" could be loaded: ${missing.reason}`);
  const texts = files.map((file, index) => [namespaces[index], file.status === "fulfilled" && file.value]);
  loaded.set(locale, flattenCatalog(Object.fromEntries(texts)));
}

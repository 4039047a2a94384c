import { Emitter } from "../emitter.ts";
import { detectPlatform, type Platform } from "../system/platform.ts";
import { englishText, loadCatalogue, loadedCatalogue, overlays } from "./catalogue.ts";
import { formatMessage, type MessageParameters } from "./format-message.ts";
import { platformKeyLabels } from "./key-labels.ts";
import { type LocaleCode, localeInfo, resolveLocale } from "./locales.ts";
import type { ArgumentsOf, MessageKey, PlainMessageKey } from "./message-types.ts";

const platform = detectPlatform();

// English until a process has applied the person's choice.
let current: LocaleCode = "en";
let latestChoice = 0;
const changes = new Emitter<[locale: LocaleCode]>();

/**
 * The text of a key in the current language. Keys and arguments are checked against the English
 * catalogue. A new text is written into `src/locales/en/<first part of the key>.json`; when it takes
 * arguments, `npm run texts` then writes their types.
 */
export function translate<Key extends MessageKey>(
  key: Key,
  ...[parameters, locale = current]: [Key] extends [PlainMessageKey]
    ? [parameters?: Record<string, never>, locale?: LocaleCode]
    : [MessageKey] extends [Key]
      ? // The key is unknown. With the arguments optional, the compiler's message names it.
        [parameters?: object, locale?: LocaleCode]
      : [parameters: ArgumentsOf<Key>, locale?: LocaleCode]
): string {
  return textFor(key, parameters as MessageParameters | undefined, locale, platform);
}

/** The text as another language or system shows it. */
export function textFor(
  key: string,
  parameters: MessageParameters | undefined,
  locale: LocaleCode,
  platform: Platform,
): string {
  const overlay = platform === "win32" || platform === "linux" ? overlays[platform] : undefined;
  const text = (overlay && findText(`${overlay}.${key}`, locale)) || findText(key, locale);
  if (text === undefined) return key;
  return platformKeyLabels(parameters ? formatMessage(text, locale, parameters) : text, platform);
}

const findText = (key: string, locale: LocaleCode): string | undefined =>
  loadedCatalogue(locale)?.get(key) ?? englishText(key);

export const currentLocale = (): LocaleCode => current;

/** The tag for number, date and sort formats. */
export const bcp47Tag = (locale: LocaleCode = current): string => localeInfo[locale].bcp47;

/** Switches to a language that has been loaded. `applyLocaleChoice` does both. */
export function setLocale(locale: LocaleCode): void {
  if (locale === current) return;
  current = locale;
  changes.emit(locale);
}

/**
 * Loads the language that the choice stands for, then switches to it. Of two concurrent calls the later one
 * wins.
 */
export async function applyLocaleChoice(choice: string, tags?: readonly string[]): Promise<LocaleCode> {
  const call = ++latestChoice;
  const locale = resolveLocale(choice, tags);
  await loadCatalogue(locale);
  if (call === latestChoice) setLocale(locale);
  return locale;
}

export function onLocaleChange(listener: (locale: LocaleCode) => void): () => void {
  return changes.subscribe(listener);
}

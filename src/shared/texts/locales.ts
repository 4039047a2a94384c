import type { Host } from "../system/platform.ts";

interface LocaleInfo {
  readonly englishName: string;
  readonly nativeName: string;
  readonly direction: "ltr" | "rtl";
  /** For the formats of numbers and dates, and for sorting. */
  readonly bcp47: string;
}

const locale = (englishName: string, nativeName: string, bcp47: string): LocaleInfo => ({
  englishName,
  nativeName,
  direction: "ltr",
  bcp47,
});

/** The languages of the application. */
export const localeInfo = {
  en: locale("English", "English", "en-US"),
  tr: locale("Turkish", "Türkçe", "tr-TR"),
  uk: locale("Ukrainian", "Українська", "uk-UA"),
  es: locale("Spanish", "Español", "es-ES"),
  it: locale("Italian", "Italiano", "it-IT"),
  zh: locale("Chinese (Simplified)", "简体中文", "zh-CN"),
  fr: locale("French", "Français", "fr-FR"),
  de: locale("German", "Deutsch", "de-DE"),
  pt: locale("Portuguese", "Português", "pt-BR"),
  ja: locale("Japanese", "日本語", "ja-JP"),
  ko: locale("Korean", "한국어", "ko-KR"),
  ar: { ...locale("Arabic", "العربية", "ar"), direction: "rtl" },
  ru: locale("Russian", "Русский", "ru-RU"),
  hi: locale("Hindi", "हिन्दी", "hi-IN"),
} as const satisfies Record<string, LocaleInfo>;

export type LocaleCode = keyof typeof localeInfo;

export const supportedLocales = Object.keys(localeInfo) as readonly LocaleCode[];

/** The choice that follows the operating system's languages. */
export const systemLocaleChoice = "system";

export const isSupportedLocale = (code: unknown): code is LocaleCode =>
  typeof code === "string" && Object.hasOwn(localeInfo, code);

export const textDirection = (code: string): "ltr" | "rtl" =>
  isSupportedLocale(code) ? localeInfo[code].direction : "ltr";

/** The first supported language among the tags; "pt-BR" and "zh_Hant_TW" count as "pt" and "zh". */
export function matchLocale(tags: readonly string[], fallback: LocaleCode = "en"): LocaleCode {
  for (const tag of tags) {
    const code = tag.trim().toLowerCase().split(/[-_]/, 1)[0];
    if (isSupportedLocale(code)) return code;
  }
  return fallback;
}

export function resolveLocale(choice: string, tags: readonly string[] = []): LocaleCode {
  if (isSupportedLocale(choice)) return choice;
  return matchLocale(tags.length > 0 ? tags : systemLanguages());
}

/**
 * The person's languages, best first. In the main process the environment takes precedence over the runtime's
 * guess.
 */
export function systemLanguages({ process, navigator }: Host = globalThis): readonly string[] {
  const { env = {} } = process ?? {};
  const locale = env.TAVRINO_LOCALE || env.ORVANE_LOCALE || env.LC_ALL || env.LC_MESSAGES || env.LANG;
  if (locale) return [(locale.split(".", 1)[0] ?? "").replace("_", "-")];
  if (navigator?.languages?.length) return navigator.languages;
  return [navigator?.language || "en"];
}

const pickerOrder = [
  "en",
  "de",
  "es",
  "fr",
  "it",
  "pt",
  "zh",
  "ja",
  "ko",
  "ru",
  "ar",
  "hi",
  "tr",
  "uk",
] as const;

/** The entries of the language picker, named in the language of the interface. */
export function languageOptions(
  interfaceLocale: LocaleCode,
): readonly { readonly value: LocaleCode; readonly label: string }[] {
  const names = new Intl.DisplayNames(interfaceLocale, { type: "language", fallback: "none" });
  return pickerOrder.map((value) => {
    const info = localeInfo[value];
    const name = names.of(value) || (value === interfaceLocale ? info.nativeName : info.englishName);
    return { value, label: name.charAt(0).toLocaleUpperCase(interfaceLocale) + name.slice(1) };
  });
}

/** The languages of the application, in the order in which they are offered to code; a picker sorts them itself. */
export const supportedLocales = [
  "en",
  "tr",
  "uk",
  "es",
  "it",
  "zh",
  "fr",
  "de",
  "pt",
  "ja",
  "ko",
  "ar",
  "ru",
  "hi",
] as const;

export type LocaleCode = (typeof supportedLocales)[number];

/** The choice that follows the operating system's languages. */
export const systemLocaleChoice = "system";

export type LocaleChoice = typeof systemLocaleChoice | LocaleCode;

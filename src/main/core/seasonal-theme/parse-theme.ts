/*
 * Turns an unknown value into a theme, or into null. A wrong id, preset, effect or date rejects
 * the whole record, while a wrong accent, link, logo or greeting is only left out. The result is
 * built field by field, so nothing unexpected in the record gets through.
 */
import { isRecord } from "../../../shared/is-record.ts";
import type { SeasonalTheme } from "../../../shared/system/seasonal-theme.ts";
import { supportedLocales } from "../../../shared/texts/locales.ts";

const presets = [
  "newYear",
  "ramadanFeast",
  "sacrificeFeast",
  "childrensDay",
  "republicDay",
  "custom",
] as const;
const effects = ["none", "snow", "confetti"] as const;
const maxIdLength = 64;
const maxGreetingLength = 320;
const maxLinkLength = 500;

/** Validates the gateway's theme record. In the result, the logos are still paths on the gateway. */
export function parseSeasonalTheme(value: unknown): SeasonalTheme | null {
  if (!isRecord(value)) return null;
  const { id, startsAt, endsAt } = value;
  const preset = presets.find((known) => known === value.preset);
  const effect = effects.find((known) => known === value.effect);
  if (typeof id !== "string" || id === "" || id.length > maxIdLength) return null;
  // The start must be a date as well, although the result doesn't contain it.
  if (!preset || !effect || !isDate(startsAt) || !isDate(endsAt)) return null;
  const logo = isRecord(value.logo) ? value.logo : {};
  return {
    id,
    preset,
    endsAt,
    effect,
    accent: matching(value.accent, /^#[0-9a-f]{6}$/i),
    banner: parseGreetings(value.banner),
    bannerUrl: parseLink(value.bannerUrl),
    logo: { light: matching(logo.light, logoPath), dark: matching(logo.dark, logoPath) },
  };
}

const logoPath = /^\/api\/v1\/public\/theme\/logo\?[\w=&.-]{1,120}$/;

const isDate = (value: unknown): value is string =>
  typeof value === "string" && !Number.isNaN(Date.parse(value));

const matching = (value: unknown, pattern: RegExp): string | null =>
  typeof value === "string" && pattern.test(value) ? value : null;

/** White space, control characters, and those that show nothing or change the reading direction. */
const blanks = /[\s\p{Cc}\u200b-\u200f\u202a-\u202e\u2066-\u2069]+/gu;

/**
 * The length counts before blanks are collapsed, and a greeting of 321 characters is dropped, not
 * cut. Locales that aren't supported are ignored.
 */
function parseGreetings(value: unknown): SeasonalTheme["banner"] {
  if (!isRecord(value)) return {};
  return Object.fromEntries(
    supportedLocales.flatMap((locale) => {
      const text = value[locale];
      const isValid = typeof text === "string" && text.length <= maxGreetingLength;
      return isValid ? [[locale, text.replace(blanks, " ").trim()]] : [];
    }),
  );
}

function parseLink(value: unknown): string | null {
  if (typeof value !== "string" || value.length > maxLinkLength || !URL.canParse(value.trim())) return null;
  const { protocol, username, password, href } = new URL(value.trim());
  return protocol === "https:" && !username && !password ? href : null;
}

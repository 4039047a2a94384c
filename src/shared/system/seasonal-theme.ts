import type { LocaleCode } from "../texts/locales.ts";

/** Decoration that the gateway offers for some days. */
export interface SeasonalTheme {
  readonly id: string;
  readonly preset: "newYear" | "ramadanFeast" | "sacrificeFeast" | "childrensDay" | "republicDay" | "custom";
  /** A date as text. */
  readonly endsAt: string;
  readonly effect: "none" | "snow" | "confetti";
  /** "#" and six hexadecimal digits. */
  readonly accent: string | null;
  readonly banner: { readonly [Locale in LocaleCode]?: string };
  readonly bannerUrl: string | null;
  /** Data URLs. */
  readonly logo: { readonly light: string | null; readonly dark: string | null };
}

import type { SeasonalTheme } from "../../../shared/system/seasonal-theme.ts";
import type { LocaleCode } from "../../../shared/texts/locales.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** A preset's own greeting in the person's language comes before the gateway's English one. */
export function seasonalBannerText(
  { banner, preset }: Pick<SeasonalTheme, "banner" | "preset">,
  locale: LocaleCode,
): string | null {
  return (
    banner[locale] || (preset === "custom" ? banner.en : translate(`wb.seasonal.presets.${preset}`)) || null
  );
}

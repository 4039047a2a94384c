/*
 * Shows the seasonal greeting as a banner until the person dismisses it. The dismissal is kept as
 * the theme's id, so a theme with another id brings the banner back.
 */
import { useState } from "react";
import { useLocale } from "../../base/state/locale.tsx";
import { useSeasonalTheme } from "../../base/state/seasonal-theme.ts";
import { readStored, writeStored } from "../../base/state/stored-text.ts";
import { Banner } from "../banners/banner.tsx";
import { seasonalBannerText } from "./banner-text.ts";

const dismissedKey = "tavrino.seasonal.dismissedBanner";

export function SeasonalBanner() {
  const { t, locale } = useLocale();
  const theme = useSeasonalTheme();
  const [dismissed, setDismissed] = useState(() => readStored(dismissedKey));
  const text = theme && theme.id !== dismissed && seasonalBannerText(theme, locale);
  if (!text) return null;
  return (
    <Banner
      label={t("wb.seasonal.label")}
      accent={theme.accent}
      actions={
        theme.bannerUrl ? [{ label: t("wb.seasonal.learnMore"), address: theme.bannerUrl }] : undefined
      }
      dismiss={{
        label: t("wb.seasonal.dismiss"),
        // Both writes are needed: the stored id keeps the banner away the next time the component
        // mounts, and the state hides it at once.
        run() {
          writeStored(dismissedKey, theme.id);
          setDismissed(theme.id);
        },
      }}
    >
      <strong>{text}</strong>
    </Banner>
  );
}

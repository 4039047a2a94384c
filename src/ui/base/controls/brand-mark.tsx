import { brandMark } from "../../../shared/brand-mark.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { useSeasonalLogo } from "../state/seasonal-theme.ts";
import styles from "./brand-mark.module.css";

/** The product's own mark in the accent colour. On a special day a logo, which holds the name, replaces it. */
export function BrandMark({ size = 22 }: { readonly size?: number }) {
  const logo = useSeasonalLogo();
  if (logo) {
    return (
      <picture className={styles.logo}>
        <source media="(prefers-color-scheme: dark)" srcSet={logo.dark} />
        <img
          src={logo.light}
          alt={translate("app.name")}
          draggable={false}
          style={{ height: size, maxWidth: 6 * size }}
        />
      </picture>
    );
  }
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" fill="none" aria-hidden="true">
      <path
        d={brandMark.path}
        stroke="var(--accent)"
        strokeWidth={brandMark.strokeWidth}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}

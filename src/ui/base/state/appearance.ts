import { useEffect } from "react";
import type { Preferences } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";

interface AccentVariant {
  readonly accent: string;
  readonly strong: string;
  readonly soft: string;
}

interface AccentEntry {
  readonly label: string;
  readonly swatch: string;
  readonly light: AccentVariant | null;
  readonly dark: AccentVariant | null;
}

type AccentId = Preferences["accent"];

const entry = (
  id: AccentId,
  swatch: string,
  light?: [string, string, string],
  dark?: [string, string, string],
): AccentEntry => ({
  // Looked up when it is read, so that it follows the language.
  get label() {
    return translate(`settings.appearance.accent.${id}`);
  },
  swatch,
  light: variant(light),
  dark: variant(dark),
});

const variant = (colours?: [string, string, string]): AccentVariant | null =>
  colours ? { accent: colours[0], strong: colours[1], soft: colours[2] } : null;

/** Green is the style sheet's own accent and overrides nothing. */
export const accentPalette: Readonly<Record<AccentId, AccentEntry>> = {
  green: entry("green", "#0f9f6e"),
  blue: entry("blue", "#2f6fe4", ["#2f6fe4", "#2457b8", "#e4edfd"], ["#5b94f5", "#86b0fa", "#1a2c4d"]),
  violet: entry("violet", "#7a52e0", ["#7a52e0", "#5f3dbb", "#efe9fc"], ["#a184f3", "#bda8f7", "#2b2247"]),
  orange: entry("orange", "#e2701a", ["#e2701a", "#b95510", "#fdeede"], ["#f59145", "#f8ae78", "#3b2812"]),
  rose: entry("rose", "#d9366b", ["#d9366b", "#b02655", "#fce6ee"], ["#f06a97", "#f592b3", "#3d1b29"]),
  graphite: entry(
    "graphite",
    "#5f6672",
    ["#5f6672", "#444a54", "#e9ebee"],
    ["#98a1b0", "#b9c0cb", "#2a2e35"],
  ),
};

const darkSchemeQuery = "(prefers-color-scheme: dark)";

export const isDarkScheme = (): boolean => matchMedia(darkSchemeQuery).matches;

/** For the root of a window, which has no settings at first. */
export function useAppearance(settings: Pick<Preferences, "accent" | "motion"> | undefined): void {
  const { accent, motion } = settings ?? {};
  useEffect(() => {
    if (!accent || !motion) return;
    const apply = () => applyAppearance({ accent, motion });
    apply();
    return onColorSchemeChange(apply);
  }, [accent, motion]);
}

/** Carries the accent and the wish for less motion onto the page, for the colour scheme that it shows now. */
function applyAppearance(settings: Pick<Preferences, "accent" | "motion">): void {
  const root = document.documentElement;
  const scheme = isDarkScheme() ? "dark" : "light";
  const colours = Object.hasOwn(accentPalette, settings.accent)
    ? accentPalette[settings.accent][scheme]
    : null;
  for (const [property, value] of [
    ["--accent", colours?.accent],
    ["--accent-strong", colours?.strong],
    ["--accent-soft", colours?.soft],
  ] as const) {
    if (value) root.style.setProperty(property, value);
    else root.style.removeProperty(property);
  }
  root.classList.toggle("motion-reduce", settings.motion === "reduce");
}

export function onColorSchemeChange(listener: () => void): () => void {
  const query = matchMedia(darkSchemeQuery);
  const onChange = () => listener();
  query.addEventListener("change", onChange);
  return () => query.removeEventListener("change", onChange);
}

/*
 * Decides whether the seasonal effect is mounted, and keeps its code behind a dynamic import.
 * Either the system's motion setting or the person's own preference is enough to hold the effect
 * back.
 */
import { useSyncExternalStore } from "react";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import { useSeasonalTheme } from "../../base/state/seasonal-theme.ts";

const SeasonalEffect = lazyView(async () => (await import("./seasonal-effect.tsx")).SeasonalEffect);

const reducedMotion = matchMedia("(prefers-reduced-motion: reduce)");

/**
 * Stands at module level to keep one identity. An inline function would make useSyncExternalStore
 * subscribe anew after each render.
 */
function onMotionChange(listener: () => void): () => void {
  reducedMotion.addEventListener("change", listener);
  return () => reducedMotion.removeEventListener("change", listener);
}

/** Snow or confetti on a special day, unless the person has asked for less motion. */
export function SeasonalEffectLayer() {
  const theme = useSeasonalTheme();
  const motion = usePreference("motion");
  const isReducedBySystem = useSyncExternalStore(onMotionChange, () => reducedMotion.matches);
  if (!theme || theme.effect === "none" || isReducedBySystem || motion === "reduce") return null;
  return <SeasonalEffect key={theme.id} effect={theme.effect} accent={theme.accent} />;
}

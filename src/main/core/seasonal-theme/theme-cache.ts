import type { SeasonalTheme } from "../../../shared/system/seasonal-theme.ts";
import { fetchSeasonalTheme, hasEnded } from "./fetch-theme.ts";

const cacheMs = 3 * 3_600_000;

/** Returns a function that reads the current theme. Callers share a fetch only for the same gateway. */
export function createThemeCache(gatewayUrl: () => string): () => Promise<SeasonalTheme | null> {
  let cache: { at: number; gateway: string; theme: Promise<SeasonalTheme | null> } | undefined;
  return async () => {
    const gateway = gatewayUrl();
    if (!gateway) return null;
    if (cache?.gateway !== gateway || Date.now() - cache.at >= cacheMs) {
      cache = { at: Date.now(), gateway, theme: fetchSeasonalTheme(gateway) };
    }
    const theme = await cache.theme;
    return theme && !hasEnded(theme) ? theme : null;
  };
}

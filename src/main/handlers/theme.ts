/*
 * Answers requests for the seasonal theme from a single cache, which is loaded and created at the
 * first request. The gateway address is passed on as a function, not as a fixed text.
 */
import type { Handlers } from "../../bridge/operations.ts";
import { lazy } from "../../shared/lazy.ts";

export function themeHandlers(gatewayUrl: () => string): Handlers<"theme"> {
  const cache = lazy(async () => {
    const { createThemeCache } = await import("../core/seasonal-theme/theme-cache.ts");
    return createThemeCache(gatewayUrl);
  });
  return { seasonalTheme: async () => (await cache.get())() };
}

import { useEffect } from "react";
import type { SeasonalTheme } from "../../../shared/system/seasonal-theme.ts";
import { usePreference } from "./preferences.ts";
import { createStore, useStore } from "./store.ts";

const firstRefreshMs = 1_500;
const refreshMs = 3_600_000;
/** A longer delay overflows, and the timer fires at once. */
const longestTimerMs = 2_147_000_000;

const store = createStore<{ readonly theme: SeasonalTheme | null }>({ theme: null });
let isRefreshing = false;
let endTimer = 0;

/** The gateway's decoration for a special day; null on other days and for those who want none. */
export function useSeasonalTheme(): SeasonalTheme | null {
  useEffect(startRefreshing, []);
  const theme = useStore(store, (state) => state.theme);
  return usePreference("seasonalDecorations") ? theme : null;
}

export function useSeasonalLogo(): { readonly light: string; readonly dark: string } | undefined {
  const { light, dark } = useSeasonalTheme()?.logo ?? {};
  return light && dark ? { light, dark } : undefined;
}

function startRefreshing(): void {
  if (isRefreshing) return;
  isRefreshing = true;
  const refresh = () => void window.orvane.seasonalTheme().then(setTheme, console.error);
  setTimeout(refresh, firstRefreshMs);
  setInterval(refresh, refreshMs);
}

function setTheme(theme: SeasonalTheme | null): void {
  if (JSON.stringify(theme) !== JSON.stringify(store.get().theme)) store.set({ theme });
  clearTimeout(endTimer);
  const remainingMs = theme ? Date.parse(theme.endsAt) - Date.now() : longestTimerMs;
  if (remainingMs < longestTimerMs) endTimer = window.setTimeout(() => setTheme(null), remainingMs);
}

import { buildAppMenu } from "../core/app-menu.ts";
import { applyPreferences, type PreferenceEffects, stepZoom } from "../core/apply-preferences.ts";
import { sendMenuCommand } from "../core/broadcast.ts";
import { isPackaged } from "../core/build-settings.ts";
import type { Core } from "./core.ts";

type TaskEffects = Omit<PreferenceEffects, "prefs" | "desktop" | "windows" | "installMenu">;

/** Applies all preferences now, the menu included, and each of them again when it changes. */
export function followPreferences(core: Core, taskEffects: TaskEffects): void {
  const { desktop, settings, windows } = core;
  const effects = {
    ...taskEffects,
    prefs: settings.prefs,
    desktop,
    windows,
    installMenu: () => installMenu(core),
  };
  settings.onPreferences((changed) => void applyPreferences(effects, changed));
  void applyPreferences(effects);
}

function installMenu({ desktop, settings, windows, broadcast }: Core): void {
  desktop.setMenu(
    buildAppMenu({
      platform: process.platform,
      isPackaged,
      shortcuts: settings.prefs().shortcuts,
      send: (command) => sendMenuCommand(desktop, windows, command),
      toggleQuickWindow: () => windows.toggleQuickWindow(),
      stepZoom: (step) => void stepZoom(settings, broadcast, step),
      gatewayUrl: settings.gatewayUrl,
      openAddress: (address) => void desktop.openAddress(address),
    }),
  );
}

import type { Desktop } from "../../desktop/desktop.ts";
import type { PreferenceKey, Preferences } from "../../shared/settings/preferences.ts";
import { nextZoom, type ZoomStep } from "../../shared/settings/zoom.ts";
import { applyLocaleChoice, translate } from "../../shared/texts/translate.ts";
import type { Broadcast } from "./broadcast.ts";
import type { PreferenceStore } from "./store/preferences.ts";
import type { SystemIntegration } from "./system/system-integration.ts";
import type { Windows } from "./windows.ts";

/** What preferences change outside the pages. */
export interface PreferenceEffects {
  readonly prefs: () => Preferences;
  readonly desktop: Pick<Desktop, "setTheme" | "facts">;
  readonly windows: Pick<Windows, "all" | "quick" | "refreshQuickWindowBackground">;
  readonly system: Pick<SystemIntegration, "apply" | "refreshLocale">;
  /** Rebuilds the menu with the current language and accelerators. */
  installMenu(): void;
  archiveOldTasks(days: number): void;
  /** Pending approvals are decided again. */
  recheckApprovals(): void;
}

/** Applies the changed preferences; without keys all of them, as at start-up. */
export async function applyPreferences(
  effects: PreferenceEffects,
  changed?: readonly PreferenceKey[],
): Promise<void> {
  const { prefs, desktop, windows, system } = effects;
  const applies = (key: PreferenceKey) => !changed || changed.includes(key);
  if (applies("theme")) {
    desktop.setTheme(prefs().theme);
    windows.refreshQuickWindowBackground();
  }
  if (applies("uiZoom")) for (const window of windows.all) window.setZoom(prefs().uiZoom / 100);
  if (changed?.includes("autoArchiveDays")) effects.archiveOldTasks(prefs().autoArchiveDays);
  if (changed?.includes("orvaneIgnorePatterns")) effects.recheckApprovals();
  const applyTexts = async () => {
    if (applies("locale")) await changeLanguage(effects);
    if (applies("locale") || applies("shortcuts")) effects.installMenu();
    // They explain themselves in the new language.
    if (changed?.includes("locale")) effects.recheckApprovals();
  };
  await Promise.all([system.apply(changed), applyTexts()]);
}

async function changeLanguage({ prefs, desktop, windows, system }: PreferenceEffects): Promise<void> {
  await applyLocale(prefs().locale, desktop.facts.locale);
  windows.quick?.setTitle(translate("menu.quickWindowTitle"));
  system.refreshLocale();
}

/** For the menu's zoom entries. */
export async function stepZoom(
  settings: Pick<PreferenceStore, "prefs" | "setPreferences">,
  broadcast: Broadcast,
  step: ZoomStep,
): Promise<void> {
  await settings.setPreferences({ uiZoom: nextZoom(settings.prefs().uiZoom, step) });
  broadcast({ type: "command", name: "prefs-changed" });
}

/** The texts follow the person's choice, or the language of the desktop. */
export const applyLocale = (choice: string, desktopLocale: string) =>
  applyLocaleChoice(choice, [desktopLocale]);

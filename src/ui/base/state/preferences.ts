import { useSyncExternalStore } from "react";
import { Emitter } from "../../../shared/emitter.ts";
import { defaultPreferences, type Preferences } from "../../../shared/settings/preferences.ts";

/** The effective preferences, for components that get no settings from their parents. */
let preferences: Preferences = defaultPreferences;
const changes = new Emitter();

export const getPreferences = (): Preferences => preferences;
export const onPreferencesChange = changes.subscribe;

/** Called by a window's root with each settings record that it receives. Other fields are left out. */
export function updatePreferenceStore(settings: Preferences): void {
  const next = Object.fromEntries(
    Object.entries(preferences).map(([key, before]) => {
      const now = settings[key as keyof Preferences];
      // Lists arrive as new arrays; an equal one is replaced by the previous array, to avoid renders.
      return [key, JSON.stringify(now) === JSON.stringify(before) ? before : now];
    }),
  ) as unknown as Preferences;
  if (Object.entries(next).every(([key, value]) => preferences[key as keyof Preferences] === value)) return;
  preferences = next;
  changes.emit();
}

export function usePreferences(): Preferences {
  return useSyncExternalStore(changes.subscribe, getPreferences);
}

/** One preference; the component renders again only when it changes. */
export function usePreference<Key extends keyof Preferences>(key: Key): Preferences[Key] {
  return useSyncExternalStore(changes.subscribe, () => preferences[key]);
}

import {
  defaultPreferences,
  type PreferenceKey,
  type Preferences,
} from "../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { isSame } from "./preference-edits.ts";

/** What "Reset to default" brings back: where the organisation sets a start value, that one. */
export const effectiveDefault = <Key extends PreferenceKey>(
  { managed }: PublicSettings,
  key: Key,
): Preferences[Key] =>
  Object.hasOwn(managed.defaults, key)
    ? (managed.defaults as Preferences)[key]
    : (defaultPreferences as Preferences)[key];

export const isAtDefault = (settings: PublicSettings, key: PreferenceKey): boolean =>
  isSame(settings[key], effectiveDefault(settings, key));

export const isPrefLocked = ({ managed }: PublicSettings, key: PreferenceKey): boolean =>
  Object.hasOwn(managed.locked, key);

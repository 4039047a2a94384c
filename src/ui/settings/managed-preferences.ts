import { limitToAllowed } from "../../shared/settings/policy.ts";
import {
  defaultPreferences,
  type PreferenceKey,
  type Preferences,
} from "../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { isSame } from "./preference-edits.ts";

/**
 * Returns the value for "Reset to default": the organisation's default where it sets one, and never a value
 * that it forbids.
 */
export const effectiveDefault = <Key extends PreferenceKey>(
  { managed }: PublicSettings,
  key: Key,
): Preferences[Key] => limitToAllowed({ ...defaultPreferences, ...managed.defaults }, managed)[key];

export const isAtDefault = (settings: PublicSettings, key: PreferenceKey): boolean =>
  isSame(settings[key], effectiveDefault(settings, key));

export const isPrefLocked = ({ managed }: PublicSettings, key: PreferenceKey): boolean =>
  Object.hasOwn(managed.locked, key);

import type { Handlers } from "../../bridge/operations.ts";
import { isRecord } from "../../shared/is-record.ts";
import { dropLockedPrefs } from "../../shared/settings/policy.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import { type Confirm, confirmFullAccess } from "./support/confirm.ts";

/** Preferences and profiles. Every answer is the settings as they are now. */
export const settingsHandlers = (settings: SettingsStore, confirm: Confirm): Handlers<"settings"> => ({
  getSettings: settings.publicSettings,

  async setPreferences(given) {
    // Preferences that the organisation has locked are dropped without a question.
    const change = dropLockedPrefs(isRecord(given) ? given : {}, settings.managedPolicy());
    const { fullAccessLocked, ...others } = change;
    const isUnlocking = fullAccessLocked === false && settings.prefs().fullAccessLocked;
    const occasion = translate("core.main.dialogs.fullAccessUnlockDetail");
    const isDeclined = isUnlocking && !(await confirmFullAccess(confirm, occasion));
    await settings.setPreferences(isDeclined ? others : change);
    return settings.publicSettings();
  },

  async saveProfile(name) {
    await settings.saveProfile(name);
    return settings.publicSettings();
  },
  async renameProfile(id, name) {
    await settings.renameProfile(id, name);
    return settings.publicSettings();
  },
  async removeProfile(id) {
    await settings.removeProfile(id);
    return settings.publicSettings();
  },

  ping: () => true,
});

import type { Handlers } from "../../bridge/operations.ts";
import { isRecord } from "../../shared/is-record.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import { type Confirm, confirmFullAccess } from "./confirm.ts";

/** Preferences and profiles. Every answer is the settings as they are now. */
export const settingsHandlers = (settings: SettingsStore, confirm: Confirm): Handlers<"settings"> => ({
  getSettings: settings.publicSettings,

  async setPreferences(given) {
    const change = isRecord(given) ? { ...given } : {};
    if (change.fullAccessLocked === false && settings.prefs().fullAccessLocked) {
      const occasion = translate("core.main.dialogs.fullAccessUnlockDetail");
      if (!(await confirmFullAccess(confirm, occasion))) delete change.fullAccessLocked;
    }
    await settings.setPreferences(change);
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

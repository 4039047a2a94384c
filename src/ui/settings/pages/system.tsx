/*
 * Lists the system section: notifications, staying awake, the tray icon, launch at login, global
 * shortcuts, dictation, voice and quick chat. Rows that rely on a facility of the operating system
 * pass through a local helper, which supplies a translated reason when that facility is missing.
 * The choices for shortcuts and dictation come from the preference schema, so the schema decides
 * what is offered and this code adds the labels.
 */
import { preferenceSchema } from "../../../shared/settings/preferences.ts";
import type { SystemFacility } from "../../../shared/system/facilities.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { platformKeyLabels } from "../../../shared/texts/key-labels.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { actionEntry } from "../rows/action-row.tsx";
import { selectSetting, switchSetting } from "../rows/setting-rows.tsx";
import { unlessUnavailable } from "../rows/unavailable-row.tsx";
import { panelEntry, type SettingsEntry, type SettingsPage } from "../settings-page.ts";
import { QuickChatRow } from "../system/quick-chat-row.tsx";
import { TestNotification } from "../system/test-notification.tsx";

/**
 * The order here is the order of the rows. The literal types matter, because each key also
 * completes a text key such as "settings.system.notifyDone".
 */
const notificationSwitches = [
  "notifyDone",
  "notifyApproval",
  "notifyBudget",
  "notifyOnlyBackground",
  "notifySound",
] as const;

export const page: SettingsPage = {
  section: "system",
  entries({ settings, facilities }) {
    // Only an explicit false counts as unavailable. While facilities is still undefined, or lacks
    // this facility, the reason is undefined and the row is treated as usable.
    const needs = (facility: SystemFacility, entry: SettingsEntry) =>
      unlessUnavailable(
        facilities?.[facility] === false ? translate(`settings.unavailable.${facility}`) : undefined,
        entry,
      );
    // Launch at login has two forms. A packaged app checks the loginItem facility; otherwise the
    // switch is disabled with a note, whatever the facilities say.
    return [
      ...notificationSwitches.map((key) =>
        needs("notifications", switchSetting(key, `settings.system.${key}`)),
      ),
      needs("notifications", actionEntry("notify-test", "settings.system.testNotify", <TestNotification />)),
      needs("keepAwake", switchSetting("keepAwake", "settings.system.keepAwake")),
      needs("tray", switchSetting("menuBarIcon", "settings.system.menuBarIcon")),
      settings.packaged
        ? needs("loginItem", switchSetting("launchAtLogin", "settings.system.launchAtLogin"))
        : switchSetting("launchAtLogin", "settings.system.launchAtLogin", {
            isDisabled: true,
            note: translate("settings.system.launchAtLogin.devNote"),
          }),
      needs("globalShortcuts", shortcutSetting("globalShortcut")),
      needs("globalShortcuts", shortcutSetting("quickChatShortcut")),
      selectSetting("dictationModel", "settings.system.dictationModel", {
        options: preferenceSchema.dictationModel.values.map((value) => ({
          value,
          label: translate(`settings.system.dictationModel.${value}`),
        })),
      }),
      selectSetting("dictationLanguage", "settings.system.dictationLanguage", {
        options: preferenceSchema.dictationLanguage.values.map((value) => ({
          value,
          label: translate(`settings.system.dictationLanguage.${value}`),
        })),
      }),
      switchSetting("voiceInput", "settings.system.voiceInput"),
      switchSetting("voiceSend", "settings.system.voiceSend"),
      {
        ...panelEntry("quick-chat-open", "settings.system.quickChatOpen", <QuickChatRow />),
        isSelfTitled: true,
      },
    ];
  },
};

/**
 * Builds the select row for either global shortcut, taking its choices from the schema of that
 * key.
 */
function shortcutSetting(key: "globalShortcut" | "quickChatShortcut"): SettingsEntry {
  const platform = detectPlatform();
  // Both preferences look up their labels in this one object, so a value added to either schema
  // list needs a label here too. For example, "Control+Alt+N" is shown as whatever
  // platformKeyLabels makes of "⌃⌥N" on the current platform.
  const labels = {
    off: translate("settings.system.shortcutOff"),
    "Alt+Space": translate("settings.system.shortcutAltSpace"),
    "CommandOrControl+Shift+Space": translate("settings.system.shortcutCmdShiftSpace"),
    "Control+Alt+Space": translate("settings.system.shortcutCtrlAltSpace"),
    "CommandOrControl+Shift+K": platformKeyLabels("⌘⇧K", platform),
    "Control+Alt+N": platformKeyLabels("⌃⌥N", platform),
    "Control+Alt+Q": platformKeyLabels("⌃⌥Q", platform),
  };
  return selectSetting(key, `settings.system.${key}`, {
    options: preferenceSchema[key].values.map((value) => ({ value, label: labels[value] })),
  });
}

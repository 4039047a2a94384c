/*
 * Defines the "editor" page with the preferences for text size, indentation, display, automatic
 * saving and large files.
 */
import { nameCurrentKeys } from "../../../shared/settings/name-current-keys.ts";
import { preferenceSchema } from "../../../shared/settings/preferences.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { numberSetting, selectSetting, switchSetting } from "../rows/setting-rows.tsx";
import type { SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "editor",
  // The tab sizes come from the preference schema, so the list cannot offer a size the schema
  // lacks. For automatic saving the value is part of the text key: "delay" needs both
  // autoSave.delay and autoSave.delayHint. The hints go through nameCurrentKeys with the user's
  // shortcuts and platform, so they can name the keys in use.
  entries: ({ settings }) => [
    numberSetting("editorFontSize", "settings.editor.fontSize", { unit: "px" }),
    selectSetting("editorTabSize", "settings.editor.tabSize", {
      isNumber: true,
      options: preferenceSchema.editorTabSize.values.map((count) => ({
        value: String(count),
        label: translate("settings.editor.tabSize.spaces", { count }),
      })),
    }),
    switchSetting("editorWordWrap", "settings.editor.wordWrap"),
    switchSetting("editorMinimap", "settings.editor.minimap"),
    switchSetting("editorLineNumbers", "settings.editor.lineNumbers"),
    switchSetting("editorBlame", "settings.editor.blame"),
    selectSetting("editorAutoSave", "settings.editor.autoSave", {
      options: (["off", "delay", "blur"] as const).map((value) => ({
        value,
        label: translate(`settings.editor.autoSave.${value}`),
        hint: nameCurrentKeys(
          translate(`settings.editor.autoSave.${value}Hint`),
          settings.shortcuts,
          detectPlatform(),
        ),
      })),
    }),
    numberSetting("editorLargeFileMB", "settings.editor.largeFile", { unit: "MB" }),
  ],
};

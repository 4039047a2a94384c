/*
 * Defines the "files" page: the excluded folders and the limits for search, file lists,
 * attachments and mentions.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { numberSetting, textareaSetting } from "../rows/setting-rows.tsx";
import type { SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "files",
  entries() {
    // Shared by the three rows that count files; the search limit has a unit of its own.
    const files = { unit: translate("settings.files.unitFile") };
    const megabytes = { unit: "MB" };
    // The placeholder of the excluded folders has line breaks, showing one entry on each line.
    return [
      textareaSetting("excludedFolders", "settings.files.excluded", {
        rows: 3,
        isCode: true,
        placeholder: "vendor\nlegacy\n*.min.js",
      }),
      numberSetting("searchMaxResults", "settings.files.searchMax", {
        unit: translate("settings.files.searchMax.unit"),
      }),
      numberSetting("fileListLimit", "settings.files.fileListLimit", files),
      numberSetting("maxAttachments", "settings.files.maxAttachments", files),
      numberSetting("maxAttachmentMB", "settings.files.maxAttachmentMB", megabytes),
      numberSetting("maxImageMB", "settings.files.maxImageMB", megabytes),
      numberSetting("maxMentionedFiles", "settings.files.maxMentioned", files),
    ];
  },
};

/*
 * Defines the "data" page: archiving, disk usage, moving settings, telemetry and a privacy note.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { ArchiveNow } from "../data/archive-now.tsx";
import { DiskUsage } from "../data/disk-usage.tsx";
import { SettingsTransfer } from "../data/settings-transfer.tsx";
import { FinePrint } from "../lists/list-page.tsx";
import { actionEntry } from "../rows/action-row.tsx";
import { numberSetting, switchSetting } from "../rows/setting-rows.tsx";
import { entryTexts, panelEntry, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "data",
  // Only autoArchiveDays and telemetry are preferences here; the other entries show a component or
  // a text. The telemetry switch saves telemetryAsked along with its own key, which is how that
  // preference gets set without a row of its own.
  entries: () => [
    numberSetting("autoArchiveDays", "settings.data.autoArchive", {
      unit: translate("settings.data.autoArchive.unit"),
    }),
    actionEntry("archive-now", "settings.data.archiveNow", <ArchiveNow />),
    { id: "disk-usage", ...entryTexts("settings.data.disk"), node: <DiskUsage /> },
    {
      id: "transfer",
      ...entryTexts("settings.data.transfer"),
      isSelfTitled: true,
      node: <SettingsTransfer />,
    },
    switchSetting("telemetry", "settings.data.telemetry", {
      note: translate("settings.data.telemetry.note"),
      // A choice made here also answers the question in the main window.
      alsoSaves: { telemetryAsked: true },
    }),
    panelEntry(
      "privacy-note",
      "settings.data.privacy",
      <FinePrint>{translate("settings.data.privacy.body")}</FinePrint>,
    ),
  ],
};

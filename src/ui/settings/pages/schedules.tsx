/*
 * Defines the "schedules" page, whose single entry is marked as self-titled and filled by
 * SchedulesManager.
 */
import { SchedulesManager } from "../schedules/schedules-manager.tsx";
import { entryTexts, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "schedules",
  entries: () => [
    {
      id: "schedules-manager",
      ...entryTexts("settings.schedules"),
      isSelfTitled: true,
      node: <SchedulesManager />,
    },
  ],
};

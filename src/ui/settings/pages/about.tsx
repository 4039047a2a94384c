/*
 * Defines the "about" page: an information card, the switch for beta updates and the release
 * notes.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { AboutInfoCard } from "../about/about-info-card.tsx";
import { releaseNoteEntries } from "../about/release-notes.tsx";
import { switchSetting } from "../rows/setting-rows.tsx";
import type { SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "about",
  // A function, so the texts are looked up whenever the entries are built and not once when the
  // module loads.
  entries: () => [
    {
      id: "about-info",
      title: translate("settings.about.infoTitle"),
      description: translate("settings.about.infoDesc"),
      keywords: translate("settings.about.infoKeywords"),
      node: <AboutInfoCard />,
    },
    switchSetting("betaUpdates", "settings.about.beta"),
    ...releaseNoteEntries(),
  ],
};

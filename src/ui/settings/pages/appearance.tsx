/*
 * Defines the "appearance" page: language, theme, accent colour, zoom, what opens at startup,
 * decorations, motion and a reset of the layout. Nearly all rows save a preference through the
 * builders in setting-rows; the reset is an action with a button of its own. The language names
 * are built for the locale that is current when the entries are requested.
 */
import { languageOptions } from "../../../shared/texts/locales.ts";
import { currentLocale, translate } from "../../../shared/texts/translate.ts";
import { GlobeIcon } from "../../base/controls/icons.tsx";
import { AccentSwatches } from "../appearance/accent-swatches.tsx";
import { ResetLayout } from "../appearance/reset-layout.tsx";
import { actionEntry } from "../rows/action-row.tsx";
import { preferenceEntry, selectSetting, switchSetting } from "../rows/setting-rows.tsx";
import type { SettingsPage } from "../settings-page.ts";

/**
 * Percentages offered for uiZoom, in the order of the list.
 */
const zooms = [75, 85, 90, 100, 110, 125, 150];

export const page: SettingsPage = {
  section: "appearance",
  // Option values are strings, so the zoom row turns 110 into the value "110" with the label
  // "110%", and isNumber marks the preference as numeric. Only 100 gets a hint; for the other
  // steps the spread of false adds nothing. The motion switch does not store a boolean: on saves
  // "reduce" and off saves "system".
  entries: () => [
    selectSetting("locale", "settings.appearance.language", {
      icon: <GlobeIcon size={14} />,
      isSearchable: true,
      options: [
        {
          value: "system",
          label: translate("settings.appearance.language.system"),
          hint: translate("settings.appearance.language.systemHint"),
        },
        ...languageOptions(currentLocale()),
      ],
    }),
    selectSetting("theme", "settings.appearance.theme", {
      options: [
        {
          value: "system",
          label: translate("settings.appearance.theme.system"),
          hint: translate("settings.appearance.theme.systemHint"),
        },
        { value: "light", label: translate("settings.appearance.theme.light") },
        { value: "dark", label: translate("settings.appearance.theme.dark") },
      ],
    }),
    preferenceEntry("accent", "settings.appearance.accent", AccentSwatches),
    selectSetting("uiZoom", "settings.appearance.zoom", {
      isNumber: true,
      options: zooms.map((zoom) => ({
        value: String(zoom),
        label: `${zoom}%`,
        ...(zoom === 100 && { hint: translate("settings.appearance.zoom.defaultHint") }),
      })),
    }),
    selectSetting("startup", "settings.appearance.startup", {
      options: [
        {
          value: "restore",
          label: translate("settings.appearance.startup.restore"),
          hint: translate("settings.appearance.startup.restoreHint"),
        },
        { value: "blank", label: translate("settings.appearance.startup.blank") },
      ],
    }),
    switchSetting("seasonalDecorations", "settings.appearance.seasonal"),
    switchSetting("motion", "settings.appearance.motion", {
      valueAs: { on: "reduce", off: "system" },
      note: translate("settings.appearance.motion.note"),
    }),
    actionEntry("reset-layout", "settings.appearance.resetLayout", <ResetLayout />),
  ],
};

/*
 * Turns version data, settings and counts into a text of several lines for support. The two
 * helpers at the end supply the wording of its first two lines. Of the key only its presence is
 * reported, and the gateway address passes through `hostOf` first.
 */
import { defaultPreferences, preferenceKeys } from "../../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import type { AboutInfo } from "../../../shared/system/about.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { hostOf } from "../../base/format/host-of.ts";
import { isSame } from "../preference-edits.ts";

/** The summary for support. It holds the names of changed preferences, never their values. */
export function describeInstallation(
  info: AboutInfo,
  settings: PublicSettings,
  { models, threads }: { readonly models: number; readonly threads: number },
): string {
  const { platform, arch, osRelease } = info;
  // The names keep the order of `preferenceKeys`. When nothing differs the list is empty and joins
  // to an empty string, which is falsy, so the last line falls back to the `diagNone` text.
  const changed = preferenceKeys.filter((key) => !isSame(settings[key], defaultPreferences[key]));
  return [
    `${translate("app.name")} ${versionText(info)}`,
    componentVersions(info)
      .map((pair) => pair.join(" "))
      .join(" · "),
    translate("settings.about.diagOsLine", { platform, arch, osRelease }),
    translate("settings.about.diagGatewayLine", {
      host: hostOf(settings.gatewayUrl),
      keyState: translate(`settings.about.${settings.hasKey ? "diagKeyPresent" : "diagKeyAbsent"}`),
      models,
    }),
    translate("settings.about.diagCountsLine", {
      projects: settings.projects.length,
      threads,
      profiles: settings.profiles.length,
    }),
    translate("settings.about.diagChangedLine", {
      changed: changed.join(", ") || translate("settings.about.diagNone"),
    }),
  ].join("\n");
}

/**
 * A packaged build shows the bare version. Otherwise the suffix text is appended with no
 * separator, so a space between the two has to be part of that text.
 */
export const versionText = ({ version, packaged }: AboutInfo): string =>
  packaged ? version : version + translate("settings.about.devSuffix");

/** Pairs of a product name and its version, which is missing until `info` has arrived. */
export const componentVersions = (info: AboutInfo | undefined) =>
  [
    [translate("settings.about.shellLabel"), info?.shellVersion],
    [translate("settings.about.browserLabel"), info?.engineVersion],
    [translate("settings.about.runtimeLabel"), info?.runtimeVersion],
  ] as const;

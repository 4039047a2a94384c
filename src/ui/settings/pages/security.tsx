/*
 * Lists the rows of the security section, from the managed policy through command approval,
 * project boundaries, the audit log, and browser and computer control, down to the audit panel.
 * Most rows edit one stored preference through a row helper, while the panels bring a component of
 * their own. The array order is the order in which the entries are handed over. Nothing here holds
 * state; the rows name a preference key and a text key, and the helpers build the entry from
 * those.
 */
import { detectPlatform } from "../../../shared/system/platform.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { numberSetting, preferenceEntry, switchSetting, textareaSetting } from "../rows/setting-rows.tsx";
import { AuditLogPanel } from "../security/audit-log-panel.tsx";
import { BrowserDataPanel } from "../security/browser-data-panel.tsx";
import { ComputerBenchPanel } from "../security/computer-bench-panel.tsx";
import { ComputerEffort, ComputerModel } from "../security/computer-choices.tsx";
import { OsPermissionsPanel } from "../security/os-permissions-panel.tsx";
import { PolicyPanel } from "../security/policy-panel.tsx";
import { panelEntry, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "security",
  // Being a function, this looks up the texts and the platform when the entries are asked for, not
  // when the module loads. The permissions panel is spread in from a one-element array on "darwin"
  // and from an empty array elsewhere, so other platforms get no gap in the list. For the policy
  // panel, description and isSelfTitled come after the spread so that they win over whatever
  // panelEntry sets.
  entries: () => [
    {
      ...panelEntry("managedPolicy", "settings.managed", <PolicyPanel />),
      description: translate("settings.managed.searchDesc"),
      isSelfTitled: true,
    },
    switchSetting("autoApproveSafeCommands", "settings.security.safeCommands"),
    textareaSetting("extraSafeCommands", "settings.security.extraSafe", {
      isCode: true,
      placeholder: translate("settings.security.extraSafe.placeholder"),
    }),
    textareaSetting("blockedCommands", "settings.security.blocked", {
      isCode: true,
      placeholder: translate("settings.security.blocked.placeholder"),
    }),
    textareaSetting("orvaneIgnorePatterns", "settings.security.orvaneIgnore", {
      rows: 5,
      isCode: true,
      placeholder: translate("settings.security.orvaneIgnore.placeholder"),
    }),
    switchSetting("blockOutsideProject", "settings.security.blockOutside"),
    switchSetting("fullAccessLocked", "settings.security.lockFull"),
    numberSetting("approvalTimeoutMin", "settings.security.approvalTimeout", {
      unit: translate("settings.security.approvalTimeout.unit"),
    }),
    switchSetting("auditLog", "settings.security.auditLog"),
    switchSetting("browserTools", "settings.security.browserTools"),
    textareaSetting("browserBlockedSites", "settings.security.blockedSites", {
      rows: 3,
      isCode: true,
      placeholder: translate("settings.security.blockedSites.placeholder"),
    }),
    switchSetting("computerControl", "settings.security.computerControl"),
    switchSetting("fastComputerSteps", "settings.security.fastComputerSteps"),
    switchSetting("approvalReviewer", "settings.security.approvalReviewer"),
    preferenceEntry("computerModel", "settings.security.computerModel", ComputerModel),
    preferenceEntry("computerEffort", "settings.security.computerEffort", ComputerEffort),
    ...(detectPlatform() === "darwin"
      ? [panelEntry("computer-permissions", "settings.security.permissions", <OsPermissionsPanel />)]
      : []),
    panelEntry("computer-bench", "settings.security.bench", <ComputerBenchPanel />),
    panelEntry("browser-data", "settings.security.browserData", <BrowserDataPanel />),
    { ...panelEntry("audit-panel", "settings.security.audit", <AuditLogPanel />), isSelfTitled: true },
  ],
};

/*
 * Defines the "connection" page, whose rows depend on the machine and the user. A warning comes
 * first when no keychain is available, followed by the status and the links to the web dashboard.
 * Administrators also get the server rows, which can be folded away behind a toggle. Folding does
 * not remove these rows; it limits them to the search.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { Notice } from "../../base/controls/notice.tsx";
import { AdvancedToggle } from "../connection/advanced-toggle.tsx";
import { ConnectionActions } from "../connection/connection-actions.tsx";
import { ConnectionProfiles } from "../connection/connection-profiles.tsx";
import { ConnectionStatus } from "../connection/connection-status.tsx";
import { GatewayField, KeyField } from "../connection/server-fields.tsx";
import { actionEntry } from "../rows/action-row.tsx";
import { numberSetting } from "../rows/setting-rows.tsx";
import { entryTexts, type SettingsEntry, type SettingsPage } from "../settings-page.ts";
import { WebButton } from "../web-button.tsx";

export const page: SettingsPage = {
  section: "connection",
  entries({ settings, isAdmin, isAdvancedOpen }) {
    // Empty arrays leave optional rows out without gaps. For anyone but an administrator the
    // server rows are missing from the search too, since they are never created.
    return [
      ...(settings.keychainAvailable ? [] : [keychainWarning()]),
      { id: "api-status", ...entryTexts("settings.api.status"), node: <ConnectionStatus /> },
      actionEntry(
        "api-keys",
        "settings.api.keys",
        <>
          <WebButton path="/dashboard/api-keys">{translate("settings.api.keys.manage")}</WebButton>
          <WebButton path="/dashboard/usage">{translate("settings.api.keys.usage")}</WebButton>
        </>,
      ),
      // Only administrators need the server's address; everybody else just signs in.
      ...(isAdmin ? advancedEntries(isAdvancedOpen) : []),
    ];
  },
};

/**
 * An arrow function in a const, declared after the page that uses it. This works because entries
 * is called only after the module has loaded; calling it while the module loads would throw.
 */
const keychainWarning = (): SettingsEntry => ({
  id: "keychain-warning",
  title: translate("settings.connection.keychainWarn.title"),
  keywords: translate("settings.connection.keychainWarn.keywords"),
  isSelfTitled: true,
  node: <Notice tone="warning">{translate("settings.connection.keychainWarn.body")}</Notice>,
});

/** The search finds them also while they are folded away. */
const advancedEntries = (isOpen: boolean): readonly SettingsEntry[] => [
  {
    id: "advanced-connection",
    title: translate("settings.connection.advanced.title"),
    isSelfTitled: true,
    onlyIn: "section",
    node: <AdvancedToggle />,
  },
  ...serverEntries().map((entry): SettingsEntry => (isOpen ? entry : { ...entry, onlyIn: "search" })),
];

/**
 * The rows behind the toggle. They set no onlyIn themselves, because advancedEntries adds "search"
 * to a copy of each while they are folded.
 */
const serverEntries = (): readonly SettingsEntry[] => [
  { id: "gateway", ...entryTexts("settings.connection.gateway"), node: <GatewayField /> },
  { id: "key", ...entryTexts("settings.connection.apiKey"), node: <KeyField /> },
  {
    id: "connect-actions",
    title: translate("settings.connection.actions.title"),
    keywords: translate("settings.connection.actions.keywords"),
    isSelfTitled: true,
    node: <ConnectionActions />,
  },
  { id: "profiles", ...entryTexts("settings.connection.profiles"), node: <ConnectionProfiles /> },
  numberSetting("requestTimeoutSec", "settings.connection.timeout", {
    unit: translate("settings.connection.timeout.unit"),
  }),
  numberSetting("requestRetries", "settings.connection.retries", {
    unit: translate("settings.connection.retries.unit"),
  }),
];

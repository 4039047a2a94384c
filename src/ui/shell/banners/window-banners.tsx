/*
 * Sets the order of the banners above the workspace and holds the smaller ones itself. Each of
 * these reads its own part of the workbench state and draws nothing when that part gives no reason
 * to, so several can show at once and none needs to know of the others. Their buttons call the
 * workbench's services or change its store, and a banner goes away when the state it reads has
 * changed.
 */
import type { Preferences } from "../../../shared/settings/preferences.ts";
import { BranchIcon, ShieldIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { SeasonalBanner } from "../seasonal/seasonal-banner.tsx";
import { SeasonalEffectLayer } from "../seasonal/seasonal-effect-layer.tsx";
import { activeThread, isSessionVisible } from "../workbench/derived.ts";
import type { WorkbenchState } from "../workbench/state.ts";
import { isEditorTab } from "../workbench/tabs.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./banner.module.css";
import { Banner } from "./banner.tsx";
import { PermissionsSetup } from "./permissions-setup.tsx";
import { PolicyBanners } from "./policy-banners.tsx";
import { ProblemBanners } from "./problem-banners.tsx";

/** Everything that wants the person's attention now, above the workspace. */
export function WindowBanners() {
  // The policy banners need the address for their links, so they wait until the settings are
  // there.
  const gatewayUrl = useWorkbenchState((state) => state.settings?.gatewayUrl);
  return (
    <div className={styles.stack}>
      <ProblemBanners />
      <UnsavedFile />
      <PermissionsSetup />
      <UsageDataQuestion />
      {gatewayUrl !== undefined && <PolicyBanners gatewayUrl={gatewayUrl} />}
      <SeasonalBanner />
      <SeasonalEffectLayer />
      <KeychainWait />
      <GatewayUnreachable />
      <ArchivedTask />
      <BranchedTask />
    </div>
  );
}

/** A file's last tab was to be closed, with changes that have not been saved. */
function UnsavedFile() {
  const { t } = useLocale();
  const { store, tabs } = useWorkbench();
  // This key alone opens the banner; the tab is looked up only to name its file. Cancelling clears
  // the key and leaves the tab and its changes as they are.
  const key = useWorkbenchState((state) => state.unsavedCloseKey);
  const tab = useWorkbenchState((state) => state.tabs.find((other) => other.key === state.unsavedCloseKey));
  if (!key) return null;
  return (
    <Banner
      tone="warning"
      role="alert"
      actions={[
        { label: t("wb.app.saveAndClose"), run: () => tabs.saveAndClose(key) },
        { label: t("wb.app.closeWithoutSaving"), run: () => tabs.closeTabs(new Set([key])) },
        { label: t("wb.common.cancel"), run: () => store.set({ unsavedCloseKey: undefined }) },
      ]}
    >
      <strong>{isEditorTab(tab) && tab.path}</strong> {t("wb.app.unsavedChangesBanner")}
    </Banner>
  );
}

function UsageDataQuestion() {
  const { t } = useLocale();
  const { orvane, startup } = useWorkbench();
  // Asks only a person who has a key, has not answered yet and does not have telemetry on already.
  const isOpen = useWorkbenchState(
    ({ settings }) => settings?.hasKey === true && !settings.telemetryAsked && !settings.telemetry,
  );
  if (!isOpen) return null;
  // Called while drawing, this returns the handler for a button and saves nothing yet. Both
  // answers record that the question was asked. Declining passes no other change, so telemetry
  // stays off, as it is whenever the question shows.
  const answer = (change: Partial<Preferences>) => async () =>
    startup.applySettings(await orvane.setPreferences({ ...change, telemetryAsked: true }));
  return (
    <Banner
      role="region"
      label={t("wb.app.telemetryRegionLabel")}
      actions={[
        { label: t("wb.app.telemetryAccept"), run: answer({ telemetry: true }) },
        { label: t("wb.app.telemetryDecline"), run: answer({}) },
      ]}
    >
      {t("wb.app.telemetryPrompt")}
    </Banner>
  );
}

function KeychainWait() {
  const { t } = useLocale();
  const isWaiting = useWorkbenchState((state) => state.keychainWait);
  if (!isWaiting) return null;
  return (
    <Banner icon={<ShieldIcon size={14} />}>
      <strong>{t("wb.app.keychainWait.title")}</strong> {t("wb.app.keychainWait.body")}
    </Banner>
  );
}

function GatewayUnreachable() {
  const { t } = useLocale();
  const { startup, openSettings } = useWorkbench();
  // Without a key, the error is replaced by an empty string, so a person who is not signed in does
  // not see this banner.
  const error = useWorkbenchState(({ settings, listError }) => (settings?.hasKey ? listError : ""));
  if (!error) return null;
  return (
    <Banner
      tone="danger"
      role="alert"
      actions={[
        { label: t("wb.app.retry"), run: startup.loadModels },
        { label: t("wb.app.signInAgain"), run: () => openSettings("account") },
      ]}
    >
      {t("wb.app.gatewayUnreachable", { error })}
    </Banner>
  );
}

/**
 * Shared by the two banners below, so that both speak of the task on screen: the result is
 * undefined when the session is hidden or no thread is active.
 */
const shownSummary = (state: WorkbenchState) =>
  isSessionVisible(state) ? activeThread(state)?.summary : undefined;

function ArchivedTask() {
  const { t } = useLocale();
  const { threads } = useWorkbench();
  // One value answers both questions: whether the banner shows, and which task the button takes
  // out of the archive.
  const id = useWorkbenchState((state) => {
    const summary = shownSummary(state);
    return summary?.archived ? summary.id : undefined;
  });
  if (!id) return null;
  return (
    <Banner actions={[{ label: t("wb.app.unarchive"), run: () => threads.run("unarchive", [id]) }]}>
      {t("wb.app.taskIsArchived")}
    </Banner>
  );
}

function BranchedTask() {
  const { t } = useLocale();
  const { tabs } = useWorkbench();
  // The title is kept with the branch itself, so the banner can name the origin even when its
  // summary is no longer listed. Only the button that opens it is then left out.
  const origin = useWorkbenchState((state) => shownSummary(state)?.branchedFrom);
  // It may have been deleted since.
  const isThere = useWorkbenchState(({ summaries }) => summaries.some(({ id }) => id === origin?.threadId));
  if (!origin) return null;
  // Built after the check above, as it needs the origin's id.
  const open = { label: t("wb.app.openParentTask"), run: () => tabs.openThread(origin.threadId) };
  return (
    <Banner icon={<BranchIcon size={13} />} actions={isThere ? [open] : []}>
      <strong>{t("wb.app.originLabel")}:</strong> {t("wb.app.branchedFromTask", { title: origin.title })}
    </Banner>
  );
}

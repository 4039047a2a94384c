/*
 * Draws the statistics modal: a tab for each scope, the view of the chosen scope, and a footer
 * that exports its tasks. The caller owns the scope and hears of changes through onScope, while
 * the time range is state of the dialog. A single useStatisticsData call feeds the subtitle, tabs,
 * view and footer, so they all describe the same clock tick. The project views and the footer
 * follow the range; the session view takes none, and its export covers all time.
 */
import { useId, useState } from "react";
import { subscriptionInfo } from "../../../shared/account/plan.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { type StatsRange, statsRanges } from "../../../shared/threads/period-statistics.ts";
import { Button, IconButton } from "../../base/controls/button.tsx";
import {
  ChartIcon,
  ChatIcon,
  ClockIcon,
  CloseIcon,
  DownloadIcon,
  FlagIcon,
  FolderIcon,
} from "../../base/controls/icons.tsx";
import { ModalFrame } from "../../base/controls/modal.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { onTabListKeyDown } from "../../base/controls/tab-list-keys.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { SubscriptionUsage } from "../../base/usage/subscription-usage.tsx";
import type { PanelHost } from "../panel.ts";
import { Chips } from "./building-blocks.tsx";
import { AllProjectsStatistics, ProjectStatistics } from "./project-statistics.tsx";
import { SessionStatistics } from "./session-statistics.tsx";
import { statisticsCsv } from "./statistics-csv.ts";
import {
  projectDisplayName,
  type StatisticsData,
  type StatsScope,
  statsScopes,
  useStatisticsData,
} from "./statistics-data.ts";
import styles from "./statistics-dialog.module.css";

/**
 * "comparison" is no scope of its own but another face of the session tab, so it must not be
 * passed to onScope. The order of the tabs comes from statsScopes, not from here.
 */
const scopeTabs = {
  session: { Icon: ChatIcon, label: "panel.stats.scopeSession" },
  comparison: { Icon: FlagIcon, label: "panel.stats.scopeComparison" },
  project: { Icon: FolderIcon, label: "panel.stats.scopeProject" },
  all: { Icon: ClockIcon, label: "panel.stats.scopeAllProjects" },
} as const;

interface StatisticsDialogProps {
  readonly host: PanelHost;
  readonly scope: StatsScope;
  onScope(scope: StatsScope): void;
  onClose(): void;
}

/** What the agents' work has cost, in money and in time. */
export function StatisticsDialog({ host, scope, onScope, onClose }: StatisticsDialogProps) {
  const { t } = useLocale();
  const titleId = useId();
  const data = useStatisticsData(host.state);
  // Kept above the tab body, whose key is the scope: a tab change remounts the body and drops its
  // local state, but the range survives.
  const [range, setRange] = useState<StatsRange>("all");
  const subtitle = describeScope(scope, data);
  // Only the look of the session tab changes for a comparison; a click on it still reports
  // "session".
  const tabOf = (each: StatsScope) =>
    scopeTabs[each === "session" && data.isComparison ? "comparison" : each];
  // Closes first, so that the modal does not stay open over the task that the host then shows.
  const openThread = (threadId: string) => {
    onClose();
    host.openThread(threadId);
  };
  const openUsage = () => {
    onClose();
    host.openSettings("usage");
  };
  // One element serves both project views, so they read and set the same range.
  const rangeChips = (
    <Chips
      label={t("panel.stats.timeRangeAria")}
      values={statsRanges}
      value={range}
      labelOf={(each) => t(`core.stats.ranges.${each}`)}
      onChange={setRange}
    />
  );
  return (
    <ModalFrame titleId={titleId} className={styles.dialog} onCancel={onClose}>
      <div className={styles.head}>
        <ChartIcon size={17} />
        <h2 id={titleId}>{t("panel.stats.dialogTitle")}</h2>
        <OneLine kind="name" className={styles.subtitle} title={subtitle}>
          {subtitle}
        </OneLine>
        <IconButton
          data-autofocus=""
          label={t("panel.composer.close")}
          hint={t("panel.thread.closeEscTitle")}
          onClick={onClose}
        >
          <CloseIcon />
        </IconButton>
      </div>
      {data.account && subscriptionInfo(data.account) && (
        <div className={styles.subscription}>
          <SubscriptionUsage isCompact account={data.account} />
          <Button isSmall look="link" onClick={openUsage}>
            {t("panel.subscription.details")}
          </Button>
        </div>
      )}
      <div
        role="tablist"
        aria-label={t("panel.stats.scopeAria")}
        className={styles.tabs}
        onKeyDown={onTabListKeyDown}
      >
        {statsScopes.map((each) => {
          // Only the selected tab has tabIndex 0, so the Tab key stops once at the list; key
          // presses in it go to onTabListKeyDown.
          const { Icon, label } = tabOf(each);
          return (
            <button
              key={each}
              type="button"
              role="tab"
              aria-selected={each === scope}
              tabIndex={each === scope ? 0 : -1}
              onClick={() => onScope(each)}
            >
              <Icon size={13} />
              {t(label)}
            </button>
          );
        })}
      </div>
      <div key={scope} role="tabpanel" aria-label={t(tabOf(scope).label)} className={styles.body}>
        {scope === "session" && <SessionStatistics data={data} onOpenThread={openThread} />}
        {scope === "project" && (
          <ProjectStatistics data={data} range={range} rangeChips={rangeChips} onOpenThread={openThread} />
        )}
        {scope === "all" && (
          <AllProjectsStatistics data={data} range={range} rangeChips={rangeChips} orvane={host.orvane} />
        )}
      </div>
      <Footer host={host} data={data} scope={scope} range={scope === "session" ? "all" : range} />
    </ModalFrame>
  );
}

/**
 * Gives an empty subtitle when there is no project path, or when the session tab has no task.
 */
function describeScope(scope: StatsScope, data: StatisticsData): string {
  const { threads, isComparison, projectPath, projects } = data;
  if (scope === "all") return translate("panel.stats.scopeAllProjects");
  if (scope === "project") return projectPath === undefined ? "" : projectDisplayName(projectPath, projects);
  // Must come before the title below: a comparison has several tasks, and the title of the first
  // would stand for all. With three tasks in the group the count is 3.
  if (isComparison) return translate("panel.composerMenu.modelCount", { count: threads.session.length });
  return threads.session[0]?.title ?? "";
}

interface FooterProps extends Pick<StatisticsDialogProps, "host" | "scope"> {
  readonly data: StatisticsData;
  readonly range: StatsRange;
}

/**
 * Exports exactly the tasks of the current scope; with none the button is disabled, so no file
 * with just a header is offered.
 */
function Footer({ host, data, scope, range }: FooterProps) {
  const { t } = useLocale();
  const [status, setStatus] = useState("");
  const threads = data.threads[scope];
  const exportCsv = async () => {
    // Uses the time of the click, because data.now can lag by up to 30 seconds while nothing runs.
    // The tasks themselves are still those of the last sample.
    const file = statisticsCsv(threads, range, Date.now(), (path) => projectDisplayName(path, data.projects));
    const answer = await host.orvane.saveTextFile(file);
    // A failure shows its error and a path confirms the save. An ok answer without a path changes
    // nothing, so no save is claimed.
    if (!answer.ok) setStatus(answer.error);
    else if (answer.path) setStatus(t("panel.stats.csvSaved", { count: threads.length }));
  };
  return (
    <div className={styles.foot}>
      <span role="status">{status}</span>
      <Button icon={<DownloadIcon size={14} />} disabled={threads.length === 0} onClick={exportCsv}>
        {t("panel.stats.exportCsv")}
      </Button>
    </div>
  );
}

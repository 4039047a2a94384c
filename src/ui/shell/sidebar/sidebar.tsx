/*
 * Puts the sidebar together from the brand, the tabs, the selected view and a footer. The tasks
 * view comes first, followed by the views that panels contribute. Inside the tasks view, Lists
 * owns what the project list and the task list share: the selection, the one open menu, and the
 * sets of running and waiting task ids that it derives from the workbench state.
 */
import { type ReactNode, useMemo, useState } from "react";
import { translate } from "../../../shared/texts/translate.ts";
import { BrandMark } from "../../base/controls/brand-mark.tsx";
import { Button } from "../../base/controls/button.tsx";
import { ContextMenuPopup } from "../../base/controls/context-menu.tsx";
import { ErrorBoundary } from "../../base/controls/error-boundary.tsx";
import { ChatIcon, GearIcon, PlusIcon } from "../../base/controls/icons.tsx";
import { Dot } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useSeasonalLogo } from "../../base/state/seasonal-theme.ts";
import type { SideView } from "../../panels/panel.ts";
import { AccountMenu } from "../account/account-menu.tsx";
import { isConnected, runningIds } from "../workbench/derived.ts";
import type { WorkbenchState } from "../workbench/state.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import { ProjectList } from "./project-list.tsx";
import { useRowMenu } from "./row-menu.ts";
import { SideTabs } from "./side-tabs.tsx";
import styles from "./sidebar.module.css";
import { TaskList } from "./task-list.tsx";

export function Sidebar({ hideButton }: { readonly hideButton: ReactNode }) {
  const { t } = useLocale();
  const { panels } = useWorkbench();
  const sideView = useWorkbenchState((state) => state.sideView);
  const views = [tasksView, ...panels.flatMap((panel) => panel.sideView ?? [])];
  // Falls back to the tasks view when the state names a view that no panel offers. The id is also
  // the key of the error boundary, so changing tabs mounts a new one, without the error of the
  // view before.
  const selected = views.find(({ id }) => id === sideView) ?? tasksView;
  const hasSeasonalLogo = useSeasonalLogo() !== undefined;
  // The account menu needs settings to be present. Until then a plain settings button stands in
  // its place.
  const hasSettings = useWorkbenchState((state) => state.settings !== undefined);
  return (
    <nav className={styles.sidebar} aria-label={t("wb.sidebar.navLabel")}>
      <div className={styles.strip}>{hideButton}</div>
      <div className={styles.brand}>
        <BrandMark />
        {!hasSeasonalLogo && t("app.name")}
      </div>
      <SideTabs views={views} selected={selected} />
      <div className={styles.view}>
        <ErrorBoundary key={selected.id}>{selected.view}</ErrorBoundary>
      </div>
      {hasSettings ? <AccountMenu /> : <SettingsFooter />}
    </nav>
  );
}

/**
 * Sidebar, though declared earlier, reads this constant only when it renders, after the module has
 * been evaluated.
 */
const tasksView: SideView = {
  id: "tasks",
  icon: <ChatIcon size={13} />,
  // A function, so the text is looked up at each render and not once when the module loads.
  label: () => translate("wb.sidebar.tabTasks"),
  hint: () => translate("wb.sidebar.tabTasks"),
  view: <Tasks />,
};

function Tasks() {
  const { t } = useLocale();
  const { tabs } = useWorkbench();
  return (
    <>
      <Button look="primary" className={styles.newTask} icon={<PlusIcon size={14} />} onClick={tabs.newTask}>
        {t("wb.sidebar.newTask")}
      </Button>
      <Lists />
    </>
  );
}

function Lists() {
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  // A menu on a single row selects it only for as long as it is open.
  const slot = useRowMenu(() => setSelection((ids) => (ids.size > 1 ? ids : new Set())));
  const summaries = useWorkbenchState((state) => state.summaries);
  // The ids come as one string joined by spaces. Strings with the same text are equal, so the
  // memos below keep their sets while other parts of the state change.
  const running = useWorkbenchState(runningIds);
  const waiting = useWorkbenchState(waitingIds);
  // Splitting an empty string gives one empty entry, so the size of this set is not a count of
  // running tasks.
  const runningSet = useMemo(() => new Set(running.split(" ")), [running]);
  const waitingSet = useMemo(() => new Set(waiting.split(" ")), [waiting]);
  // For a project row, a task that waits for approval is as busy as a running one. The task list
  // gets the two sets apart.
  const busyIds = useMemo(() => new Set([...runningSet, ...waitingSet]), [runningSet, waitingSet]);
  // Leaves out selected ids whose task is no longer in the summaries. The task list sees this set,
  // while the state may still hold the old ids.
  const known = useMemo(
    () => new Set(summaries.filter(({ id }) => selection.has(id)).map(({ id }) => id)),
    [summaries, selection],
  );
  return (
    <>
      <ProjectList slot={slot} busyIds={busyIds} />
      <TaskList
        slot={slot}
        runningIds={runningSet}
        waitingIds={waitingSet}
        selection={known}
        onSelect={setSelection}
      />
      {slot.menu && <ContextMenuPopup key={slot.menu.owner} {...slot.menu} onClose={slot.close} />}
    </>
  );
}

/**
 * Joined into a string because map returns a new array at each call, which would look like a
 * change even with the same ids. A task with two approvals appears twice here, and the Set in
 * Lists drops the repeat.
 */
const waitingIds = ({ approvals }: WorkbenchState): string =>
  approvals.map(({ threadId }) => threadId).join(" ");

function SettingsFooter() {
  const { t } = useLocale();
  const { store } = useWorkbench();
  const connected = useWorkbenchState(isConnected);
  return (
    <button
      type="button"
      className={styles.footer}
      title={t(connected ? "wb.sidebar.connectedToGateway" : "wb.sidebar.noConnection")}
      onClick={() => store.set({ settingsOpen: true })}
    >
      <GearIcon />
      <span>{t("wb.sidebar.settings")}</span>
      <Dot
        state={connected ? "on" : "off"}
        label={t(connected ? "wb.sidebar.connected" : "wb.sidebar.disconnected")}
      />
    </button>
  );
}

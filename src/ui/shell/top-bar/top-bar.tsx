/*
 * Lays out the bar above the content: the crumb at the start, then the status pills, then the
 * panel buttons. Each pill reads the workbench state by itself and returns null when it has
 * nothing to show, so the bar mounts them without conditions. Only the sidebar's state is read
 * here, because it decides whether the replacement buttons appear.
 */
import { IconButton } from "../../base/controls/button.tsx";
import { PlusIcon, SidebarIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useWithShortcut } from "../../base/state/use-with-shortcut.ts";
import { PanelSlot } from "../panels/panel-slot.tsx";
import { RightPanelButton } from "../panels/right-panel.tsx";
import { showSidebarId } from "../workbench/layout.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import { ComputerUsePill } from "./computer-use-pill.tsx";
import { ContextPill } from "./context-pill.tsx";
import { Crumb } from "./crumb.tsx";
import { PlanPill } from "./plan-pill.tsx";
import { PullRequestPill } from "./pull-request-pill.tsx";
import styles from "./top-bar.module.css";

/** Shows the current folder, and the task's status pills. */
export function TopBar() {
  const sidebarShown = useWorkbenchState((state) => state.sidebarShown);
  return (
    <header className={styles.bar}>
      <div className={styles.title}>
        {!sidebarShown && <SidebarButtons />}
        <Crumb />
      </div>
      <ComputerUsePill />
      <PullRequestPill />
      <ContextPill />
      <PlanPill />
      <div className={styles.buttons}>
        <PanelSlot name="topBarButton" />
        <RightPanelButton />
      </div>
    </header>
  );
}

/**
 * Stands in for the sidebar while that is hidden: one button brings it back, the other starts a
 * new task. As it is mounted only in that state, aria-expanded can be a constant false.
 */
function SidebarButtons() {
  const { t } = useLocale();
  const { layout, tabs } = useWorkbench();
  const showHint = useWithShortcut(t("wb.app.showSidebar"), "toggle-sidebar");
  const newHint = useWithShortcut(t("wb.sidebar.newTask"), "new-task");
  return (
    <>
      <IconButton
        id={showSidebarId}
        label={t("wb.app.showSidebar")}
        hint={showHint}
        aria-expanded={false}
        onClick={() => layout.setSidebarShown(true)}
      >
        <SidebarIcon className="mirrored" />
      </IconButton>
      <IconButton label={t("wb.sidebar.newTask")} hint={newHint} onClick={tabs.newTask}>
        <PlusIcon />
      </IconButton>
    </>
  );
}

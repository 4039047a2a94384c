/*
 * Renders the side panel and the button that toggles it. The tabs come from the workbench's
 * detailTabs, but the caller decides which one is selected: a click only asks layout to show
 * another tab by id. Tabs that are not wide share one body under the detailHeader slot, while a
 * wide tab is drawn outside that body, which is hidden as long as the wide one is selected.
 */
import { IconButton } from "../../base/controls/button.tsx";
import { ErrorBoundary } from "../../base/controls/error-boundary.tsx";
import { PanelIcon } from "../../base/controls/icons.tsx";
import { onTabListKeyDown } from "../../base/controls/tab-list-keys.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useWithShortcut } from "../../base/state/use-with-shortcut.ts";
import type { DetailTab } from "../../panels/panel.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import { PanelSlot } from "./panel-slot.tsx";
import styles from "./right-panel.module.css";

/** Details of the shown task or project, in the tabs that the panels bring. */
export function RightPanel({ selected }: { readonly selected: DetailTab }) {
  const { t } = useLocale();
  const { detailTabs, layout } = useWorkbench();
  // Renders a tab if it is selected or asks to stay mounted. The second kind is merely hidden when
  // left, so its component state survives a switch, while other tabs are unmounted. This compares
  // objects, so selected must be the very object from detailTabs; the tab buttons compare ids.
  const content = (tab: DetailTab) =>
    (tab === selected || tab.staysMounted) && (
      <div
        key={tab.id}
        role="tabpanel"
        aria-label={tab.label()}
        className={styles.content}
        hidden={tab !== selected}
      >
        <ErrorBoundary>{tab.view}</ErrorBoundary>
      </div>
    );
  return (
    <aside className={styles.panel} aria-label={t("panel.right.asideAria")}>
      <div role="tablist" className={styles.tabs} onKeyDown={onTabListKeyDown}>
        {detailTabs.map(({ id, label, badge }) => (
          <button
            key={id}
            type="button"
            role="tab"
            className={styles.tab}
            aria-selected={id === selected.id}
            tabIndex={id === selected.id ? 0 : -1}
            onClick={() => layout.showPanelTab(id)}
          >
            {label()}
            {badge}
          </button>
        ))}
      </div>
      <div className={styles.body} hidden={selected.isWide}>
        <PanelSlot name="detailHeader" />
        {detailTabs.filter(({ isWide }) => !isWide).map(content)}
      </div>
      {detailTabs.filter(({ isWide }) => isWide).map(content)}
    </aside>
  );
}

export function RightPanelButton() {
  const { t } = useLocale();
  const { layout } = useWorkbench();
  const isOpen = useWorkbenchState((state) => state.panelOpen);
  const hint = useWithShortcut(t("wb.app.detailPanel"), "toggle-panel");
  return (
    <IconButton
      label={t(isOpen ? "wb.app.hidePanel" : "wb.app.showPanel")}
      hint={hint}
      aria-pressed={isOpen}
      onClick={layout.togglePanel}
    >
      <PanelIcon className="mirrored" />
    </IconButton>
  );
}

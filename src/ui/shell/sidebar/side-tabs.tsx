/*
 * Shows the tabs that choose the sidebar's view. The selected view comes in as a prop and a click
 * goes to the workbench's layout, so the tabs keep no state of their own. Only the selected tab
 * can be reached with the Tab key, and key presses within the list go to onTabListKeyDown.
 */
import { nameCurrentKeys } from "../../../shared/settings/name-current-keys.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { onTabListKeyDown } from "../../base/controls/tab-list-keys.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import type { SideView } from "../../panels/panel.ts";
import { useWorkbench } from "../workbench/use-workbench.ts";
import styles from "./side-tabs.module.css";

export function SideTabs({
  views,
  selected,
}: {
  /**
   * Each view's label and hint are functions, called at every render and not once when the view is
   * defined.
   */
  readonly views: readonly SideView[];
  readonly selected: SideView;
}) {
  const { t } = useLocale();
  const { layout } = useWorkbench();
  // Goes into nameCurrentKeys with each hint, so the tooltips follow a change of shortcuts.
  const shortcuts = usePreference("shortcuts");
  return (
    <div
      role="tablist"
      aria-label={t("wb.sidebar.sidebarTabsLabel")}
      className={styles.tabs}
      onKeyDown={onTabListKeyDown}
    >
      {views.map(({ id, icon, label, hint }) => (
        <button
          key={id}
          type="button"
          role="tab"
          className={styles.tab}
          title={nameCurrentKeys(hint(), shortcuts, detectPlatform())}
          aria-selected={id === selected.id}
          tabIndex={id === selected.id ? 0 : -1}
          onClick={() => layout.showSideView(id)}
        >
          {icon}
          <span>{label()}</span>
        </button>
      ))}
    </div>
  );
}

/*
 * Changes the workbench's layout in the store, then saves the widths, the sidebar's visibility and
 * the panel's tab. The side view and whether the panel is open go to the store alone.
 */
import type { Store } from "../../base/state/store.ts";
import type { DetailTabId, SideViewId } from "../../panels/panel.ts";
import {
  type ColumnName,
  clampWidth,
  savePanelTab,
  saveSidebarShown,
  saveWidths,
  usualWidths,
  widthLimits,
} from "./layout.ts";
import type { WorkbenchState } from "./state.ts";

export type LayoutOperations = ReturnType<typeof createLayoutOperations>;

/** `readFilesAnew` updates what the panels show of files, which a terminal or another program may have changed. */
export function createLayoutOperations(store: Store<WorkbenchState>, readFilesAnew: () => void) {
  const setWidth = (column: ColumnName, width: number) => {
    store.set(({ widths }) => ({ widths: { ...widths, [column]: clampWidth(column, width) } }));
    // Read back from the store, so that the clamped width is saved together with the other
    // columns' widths.
    saveWidths(store.get().widths);
  };
  const setSidebarShown = (change: boolean | ((isShown: boolean) => boolean)) => {
    const before = store.get().sidebarShown;
    const sidebarShown = typeof change === "function" ? change(before) : change;
    // Lets `showSideView` and `reset` ask for the sidebar freely: if it is shown already, nothing
    // is set or written.
    if (sidebarShown === before) return;
    store.set({ sidebarShown });
    saveSidebarShown(sidebarShown);
  };
  return {
    setWidth,
    resetWidth: (column: ColumnName) => setWidth(column, widthLimits[column].usual),
    setSidebarShown,
    showSideView(sideView: SideViewId) {
      setSidebarShown(true);
      store.set({ sideView });
    },
    togglePanel: () => store.set(({ panelOpen }) => ({ panelOpen: !panelOpen })),
    showPanelTab(panelTab: DetailTabId) {
      // Read before the change, because the check below compares the old tab with the new one.
      const before = store.get();
      store.set({ panelOpen: true, panelTab });
      savePanelTab(panelTab);
      // A panel that opens reads everything in any case.
      if (before.panelOpen && before.panelTab !== panelTab) readFilesAnew();
    },
    reset() {
      store.set({ widths: usualWidths });
      saveWidths(usualWidths);
      setSidebarShown(true);
    },
  };
}

/*
 * Sets the limits of the column widths and turns stored text into a layout that can be used at
 * once. Loading replaces absent or malformed values with the usual ones and brings widths within
 * their limits; the save functions write the form that loading expects.
 */
import { readStored, writeStored } from "../../base/state/stored-text.ts";
import { type DetailTabId, detailTabIds, type SideViewId } from "../../panels/panel.ts";

/** Sizes in page pixels. */
export const widthLimits = {
  sidebar: { min: 200, max: 420, usual: 264 },
  panel: { min: 280, max: 640, usual: 372 },
  browser: { min: 360, max: 1400, usual: 640 },
} as const;

export type ColumnName = keyof typeof widthLimits;
export type ColumnWidths = Readonly<Record<ColumnName, number>>;

export interface LayoutState {
  readonly widths: ColumnWidths;
  readonly sidebarShown: boolean;
  readonly sideView: SideViewId;
  readonly panelOpen: boolean;
  readonly panelTab: DetailTabId;
  readonly isFullScreen: boolean;
}

/** The buttons that hand the focus to each other. */
export const showSidebarId = "show-sidebar";
export const hideSidebarId = "hide-sidebar";

const widthsKey = "orvane.layout";
/**
 * Holds "1" for a hidden sidebar, so that it is shown when nothing has been stored yet.
 */
const sidebarKey = "orvane.sidebarHidden";
const panelTabKey = "orvane.panelTab";

export const usualWidths: ColumnWidths = {
  sidebar: widthLimits.sidebar.usual,
  panel: widthLimits.panel.usual,
  browser: widthLimits.browser.usual,
};

export function clampWidth(column: ColumnName, width: number): number {
  const { min, max } = widthLimits[column];
  // For the sidebar, 150 becomes 200 and 300.4 becomes 300. NaN would pass through, so
  // `loadWidths` tests for a finite number first.
  return Math.min(max, Math.max(min, Math.round(width)));
}

export function loadLayout(): LayoutState {
  const panelTab = readStored(panelTabKey);
  return {
    widths: loadWidths(),
    sidebarShown: readStored(sidebarKey) !== "1",
    sideView: "tasks",
    panelOpen: false,
    panelTab: detailTabIds.find((tab) => tab === panelTab) ?? "review",
    isFullScreen: false,
  };
}

function loadWidths(): ColumnWidths {
  let saved: Partial<Record<ColumnName, unknown>>;
  try {
    // The last fallback covers a stored `null`, which parses without an error but has no
    // properties to read.
    saved = JSON.parse(readStored(widthsKey) ?? "{}") ?? {};
  } catch {
    return usualWidths;
  }
  // Each column is judged alone: a stored `{"sidebar":900,"panel":"x"}` gives 420, 372 and 640.
  const width = (column: ColumnName) => {
    const value = saved[column];
    return typeof value === "number" && Number.isFinite(value)
      ? clampWidth(column, value)
      : widthLimits[column].usual;
  };
  return { sidebar: width("sidebar"), panel: width("panel"), browser: width("browser") };
}

export const saveWidths = (widths: ColumnWidths): void => writeStored(widthsKey, JSON.stringify(widths));
export const saveSidebarShown = (isShown: boolean): void => writeStored(sidebarKey, isShown ? "0" : "1");
export const savePanelTab = (tab: DetailTabId): void => writeStored(panelTabKey, tab);

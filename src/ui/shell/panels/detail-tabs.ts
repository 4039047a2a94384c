/*
 * Works out which tabs the right-hand panel offers and which of them is shown.
 */
import { type DetailTab, detailTabIds, type Panel } from "../../panels/panel.ts";
import type { LayoutState } from "../workbench/layout.ts";

/**
 * The order is that of `detailTabIds`, not of the panels; an id without a panel is skipped.
 */
export const detailTabsOf = (panels: readonly Panel[]): readonly DetailTab[] =>
  detailTabIds.flatMap((id) => panels.find(({ detailTab }) => detailTab?.id === id)?.detailTab ?? []);

/** Returns undefined while the right-hand panel is closed. */
export function shownDetailTab(
  tabs: readonly DetailTab[],
  { panelOpen, panelTab }: LayoutState,
): DetailTab | undefined {
  // An unknown `panelTab` falls back to the first tab.
  return panelOpen ? (tabs.find(({ id }) => id === panelTab) ?? tabs[0]) : undefined;
}

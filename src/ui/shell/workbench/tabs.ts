/*
 * Defines what a tab can show, how its key is built and how the row is ordered. The key follows
 * from the content, except for home tabs, so opening the same thing twice finds the same tab. The
 * functions for the row return a row and leave the given one unchanged, with pinned tabs in front.
 */
import { type EditorPlace, fileKey } from "../../panels/editor/editor-place.ts";

/** The row of tabs of a window, and its saved form. */
export type WorkbenchTab = { readonly key: string; readonly pinned?: true } & TabContent;

export type TabContent =
  | { readonly kind: "home" }
  | { readonly kind: "thread"; readonly threadId: string }
  | { readonly kind: "race"; readonly group: string }
  | EditorPlace;

export type EditorTab = WorkbenchTab & EditorPlace;
export type SessionTab = Exclude<WorkbenchTab, EditorPlace>;

export const isEditorTab = (tab: WorkbenchTab | undefined): tab is EditorTab =>
  tab?.kind === "file" || tab?.kind === "diff";

export const isSessionTab = (tab: WorkbenchTab | undefined): tab is SessionTab =>
  tab !== undefined && !isEditorTab(tab);

let homeTabCount = 0;
/**
 * The counter keeps two home tabs apart that are made in the same millisecond.
 */
const newHomeTabKey = (): string => `home:${Date.now().toString(36)}${++homeTabCount}`;
export const newHomeTab = (): WorkbenchTab => ({ key: newHomeTabKey(), kind: "home" });

export const threadTabKey = (threadId: string): string => `thread:${threadId}`;
export const raceTabKey = (group: string): string => `race:${group}`;

export const editorTabKey = ({ kind, root, path }: EditorPlace): string => `${kind}:${fileKey(root, path)}`;

export const pinnedFirst = (tabs: readonly WorkbenchTab[]): readonly WorkbenchTab[] => [
  ...tabs.filter((tab) => tab.pinned),
  ...tabs.filter((tab) => !tab.pinned),
];

/** After the active tab, but never among the pinned ones; without an active tab at the end. */
export function insertTabAfter(
  tabs: readonly WorkbenchTab[],
  tab: WorkbenchTab,
  activeKey?: string,
): readonly WorkbenchTab[] {
  const active = tabs.findIndex(({ key }) => key === activeKey);
  const pinnedCount = tabs.filter(({ pinned }) => pinned).length;
  // With 2 pinned tabs and the first one active, max(2, 1) puts the tab at 2, right behind the
  // pinned ones.
  const index = active < 0 ? tabs.length : Math.max(pinnedCount, active + 1);
  return tabs.toSpliced(index, 0, tab);
}

export function moveTab(
  tabs: readonly WorkbenchTab[],
  movedKey: string,
  targetKey: string,
  after: boolean,
): readonly WorkbenchTab[] {
  const moved = tabs.find(({ key }) => key === movedKey);
  if (!moved || movedKey === targetKey) return tabs;
  const others = tabs.filter((tab) => tab !== moved);
  // Sought after the moved tab is taken out, so the index fits: moving A after C in A B C gives B
  // C A.
  const target = others.findIndex(({ key }) => key === targetKey);
  if (target < 0) return tabs;
  // A tab dropped across the border of the pinned ones returns to its own group.
  return pinnedFirst(others.toSpliced(target + (after ? 1 : 0), 0, moved));
}

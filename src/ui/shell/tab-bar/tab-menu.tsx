/*
 * Builds the entries of one tab's context menu from a snapshot of the store taken at the call. The
 * entries that suit all kinds of tab come first, then file entries for an editor tab or task
 * entries for a thread tab. The handlers close over that snapshot and hand the work to the
 * workbench's tab, thread and orvane operations.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { ContextMenuItem } from "../../base/controls/context-menu.tsx";
import { copyToClipboard } from "../../base/copy-to-clipboard.ts";
import { isEditorTab } from "../workbench/tabs.ts";
import type { Workbench } from "../workbench/workbench.ts";

const separator: ContextMenuItem = { kind: "separator" };

/** What can be done with one tab. */
export function tabMenu(workbench: Workbench, key: string): readonly ContextMenuItem[] {
  const { store, tabs, threads, orvane, toast, shortcutLabel } = workbench;
  const list = store.get().tabs;
  const index = list.findIndex((tab) => tab.key === key);
  // For an unknown key the index is -1 and this is undefined, so the menu comes out empty.
  const tab = list[index];
  if (!tab) return [];
  // Pinned tabs are left out here and in toRight, so the two bulk entries spare them. With A
  // pinned, then B, C, D and the menu on C, others is B and D, and toRight is D.
  const others = list.filter((other) => other !== tab && !other.pinned);
  const toRight = list.slice(index + 1).filter((other) => !other.pinned);
  // Stays empty for a tab that is no thread, which also makes isArchived false.
  const ids = tab.kind === "thread" ? [tab.threadId] : [];
  const isArchived = store.get().summaries.some(({ id, archived }) => ids.includes(id) && archived);
  const hint = (text: string) => (text ? { hint: text } : {});

  const copyPath = async (path: string) =>
    (await copyToClipboard(path)) || toast("error", translate("wb.common.copyFailed"));
  const reveal = async (path: string) => {
    const answer = await orvane.revealPath(path);
    if (!answer.ok) toast("error", answer.error);
  };
  const archive = async () => {
    // The tab closes only after the run has settled; if it rejects, the tab stays open.
    await threads.run("archive", ids);
    tabs.closeTabs(new Set([key]));
  };

  return [
    { label: translate("wb.tabBar.newTab"), ...hint(shortcutLabel("new-tab")), onSelect: tabs.newTab },
    ...(tab.kind === "thread"
      ? [{ label: translate("wb.common.rename"), onSelect: () => void threads.run("rename", ids) }]
      : []),
    {
      label: translate(tab.pinned ? "wb.app.tabUnpin" : "wb.app.tabPin"),
      onSelect: () => tabs.togglePin(key),
    },
    separator,
    {
      label: translate("wb.app.closeTab"),
      ...hint(shortcutLabel("close-tab")),
      onSelect: () => tabs.requestClose(key),
    },
    {
      label: translate("wb.app.closeOtherTabs"),
      disabled: others.length === 0,
      // The predicate picks the tabs that stay, hence the negation: this tab and the pinned ones
      // pass it.
      onSelect: () => tabs.closeAllBut((other) => !others.includes(other)),
    },
    {
      label: translate("wb.app.closeTabsToRight"),
      disabled: toRight.length === 0,
      onSelect: () => tabs.closeAllBut((other) => !toRight.includes(other)),
    },
    ...(isEditorTab(tab)
      ? [
          separator,
          {
            label: translate("wb.common.revealInFinder"),
            onSelect: () => void reveal(`${tab.root}/${tab.path}`),
          },
          {
            label: translate("wb.common.copyPath"),
            onSelect: () => void copyPath(`${tab.root}/${tab.path}`),
          },
        ]
      : []),
    ...(tab.kind === "thread"
      ? [
          separator,
          isArchived
            ? { label: translate("wb.app.unarchive"), onSelect: () => void threads.run("unarchive", ids) }
            : { label: translate("wb.app.archiveAndClose"), onSelect: () => void archive() },
          {
            label: translate("wb.app.exportMarkdownEllipsis"),
            onSelect: () => void threads.run("export", ids),
          },
          {
            label: translate("wb.app.deleteEllipsis"),
            danger: true,
            onSelect: () => void threads.run("delete", ids),
          },
        ]
      : []),
  ];
}

/*
 * Feeds the tab bar with what to draw for each tab, and shows one popup menu at a time, either for
 * a single tab or as a list of them all. useTabDisplays turns the workbench's tabs, summaries,
 * approvals and unsaved files into display objects, which both the bar and the list use. The menu
 * is local state: opening one replaces the one before, and closing sets it back to undefined.
 */
import { useMemo, useRef, useState } from "react";
import { ContextMenuPopup, type ContextMenuProps } from "../../base/controls/context-menu.tsx";
import { ChatIcon, FileIcon, FlagIcon, LayersIcon, SparkIcon } from "../../base/controls/icons.tsx";
import { lastSegment } from "../../base/format/folder-label.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { fileAddress } from "../../panels/editor/editor-place.ts";
import { hasLiveWorktree, runningIds } from "../workbench/derived.ts";
import type { WorkbenchTab } from "../workbench/tabs.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import { TabBar, type TabDisplay } from "./tab-bar.tsx";
import { tabMenu } from "./tab-menu.tsx";

/** The window's tabs with their menus. */
export function WindowTabs() {
  const workbench = useWorkbench();
  const { t } = useLocale();
  const tabs = useTabDisplays();
  const activeKey = useWorkbenchState((state) => state.activeKey);
  const [menu, setMenu] = useState<Omit<ContextMenuProps, "onClose">>();

  // Lists the tabs as menu entries that activate them. The active tab gets the dot even if it is
  // pinned as well, since an entry has room for one hint.
  const showAll = (x: number, y: number) =>
    setMenu({
      x: x - 220,
      y,
      label: t("wb.tabBar.allTabs"),
      items: tabs.map(({ key, title, icon, pinned }) => ({
        label: title,
        icon,
        ...(key === activeKey ? { hint: "●" } : pinned && { hint: t("wb.app.pinnedHint") }),
        onSelect: () => workbench.tabs.activate(key),
      })),
    });

  // The popup's key is made of its position, so a menu opened at another place mounts a new popup
  // instead of updating the old one.
  return (
    <>
      <TabBar
        tabs={tabs}
        activeKey={activeKey}
        onActivate={workbench.tabs.activate}
        onClose={workbench.tabs.requestClose}
        onNew={workbench.tabs.newTab}
        onMove={workbench.tabs.move}
        onContextMenu={(key, x, y) =>
          setMenu({ x, y, label: t("wb.app.tabMenuLabel"), items: tabMenu(workbench, key) })
        }
        onShowAll={showAll}
      />
      {menu && <ContextMenuPopup key={`${menu.x} ${menu.y}`} {...menu} onClose={() => setMenu(undefined)} />}
    </>
  );
}

/** An unchanged tab keeps its object, and is not rendered again. */
function useTabDisplays(): readonly TabDisplay[] {
  const { t } = useLocale();
  const { openFiles } = useWorkbench();
  const tabs = useWorkbenchState((state) => state.tabs);
  const summaries = useWorkbenchState((state) => state.summaries);
  const approvals = useWorkbenchState((state) => state.approvals);
  const unreadDone = useWorkbenchState((state) => state.unreadDone);
  // One string of ids with spaces between them. It compares by value, so the memo below does not
  // run again while the same ids are running.
  const running = useWorkbenchState(runningIds);
  const dirtyFiles = useStore(openFiles.store, (state) => state.dirty);
  // The displays of the last computation by tab key. A ref holds them, since writing them must not
  // cause a render.
  const before = useRef(new Map<string, TabDisplay>());

  return useMemo(() => {
    const isRunning = new Set(running.split(" "));
    // The first match wins: waiting, then running, then done. A race with one member waiting for
    // approval and another still running shows as waiting.
    const statusOf = (ids: readonly string[]): TabDisplay["status"] => {
      if (approvals.some(({ threadId }) => ids.includes(threadId))) return "waiting";
      if (ids.some((id) => isRunning.has(id))) return "running";
      return ids.some((id) => unreadDone.has(id)) ? "done" : undefined;
    };
    const describe = (tab: WorkbenchTab): Omit<TabDisplay, "key" | "pinned"> => {
      switch (tab.kind) {
        case "home":
          return { title: t("wb.sidebar.newTask"), icon: <SparkIcon size={13} /> };
        case "thread": {
          // The summary can be missing; the tab then gets the fallback title and the chat icon.
          const summary = summaries.find(({ id }) => id === tab.threadId);
          const Icon = summary && hasLiveWorktree(summary) ? LayersIcon : ChatIcon;
          return {
            title: summary?.title ?? t("wb.app.taskFallbackTitle"),
            icon: <Icon size={13} />,
            status: statusOf([tab.threadId]),
          };
        }
        case "race": {
          // A race has no status of its own, so it shows that of its members together, and the
          // title of the first. Without members the title is empty and the status undefined.
          const members = summaries.filter(({ raceGroup }) => raceGroup === tab.group);
          return {
            title: t("wb.app.raceTabTitle", { title: members[0]?.title ?? "" }),
            icon: <FlagIcon size={13} />,
            status: statusOf(members.map(({ id }) => id)),
          };
        }
        // The remaining kinds all carry a root and a path. The same address serves as the tooltip
        // and as the key into the set of unsaved files.
        default:
          return {
            title: lastSegment(tab.path),
            tooltip: fileAddress(tab.root, tab.path),
            icon: <FileIcon size={13} />,
            dirty: dirtyFiles.has(fileAddress(tab.root, tab.path)),
            ...(tab.kind === "diff" && { tag: t("wb.app.diffTag") }),
          };
      }
    };
    const displays = tabs.map((tab): TabDisplay => {
      const display = { key: tab.key, ...(tab.pinned && { pinned: true }), ...describe(tab) };
      // Hands out the earlier object when nothing visible changed, so that a comparison by
      // identity sees the tab as unchanged.
      const known = before.current.get(tab.key);
      return known && looksSame(known, display) ? known : display;
    });
    // Built anew from the current tabs, so closed ones drop out of the map.
    before.current = new Map(displays.map((display) => [display.key, display]));
    return displays;
  }, [t, dirtyFiles, tabs, summaries, approvals, unreadDone, running]);
}

/**
 * Each describe call makes new icon elements, so these are compared by component type and not by
 * identity. A field that can change under the same key has to be compared here, or the tab goes on
 * showing its old value.
 */
const looksSame = (a: TabDisplay, b: TabDisplay): boolean =>
  a.title === b.title &&
  a.tag === b.tag &&
  a.status === b.status &&
  a.pinned === b.pinned &&
  a.dirty === b.dirty &&
  (a.icon as { type?: unknown }).type === (b.icon as { type?: unknown }).type;

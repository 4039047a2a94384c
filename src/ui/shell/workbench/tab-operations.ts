/*
 * Changes the row of tabs of one window by replacing state in the shared store. Tasks, comparisons
 * and home tabs that are opened or chosen pass through showSession, which also marks them read,
 * while an editor tab comes to the front without changing which task lies behind it. Closing goes
 * through closeTabs, which remembers what can be reopened and leaves at least one tab that is no
 * editor. restoreTabs has to run once at the start, after settings and summaries are in the store,
 * because saving begins only there.
 */
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { type EditorPlace, fileKey } from "../../panels/editor/editor-place.ts";
import { homeDraftKey, type WorkbenchContext } from "./context.ts";
import { activeTab, hasLiveWorktree, raceMembers, sessionTab } from "./derived.ts";
import { loadSavedTabs, mayRestoreTabs, saveTabs } from "./saved-tabs.ts";
import {
  editorTabKey,
  insertTabAfter,
  isEditorTab,
  isSessionTab,
  moveTab,
  newHomeTab,
  pinnedFirst,
  raceTabKey,
  threadTabKey,
  type WorkbenchTab,
} from "./tabs.ts";

const maxClosedTabs = 25;

interface ClosedTab {
  readonly tab: WorkbenchTab;
  /**
   * Set only for a home tab that had a draft; puts the forgotten text back.
   */
  readonly restoreDraft?: () => void;
}

export type TabOperations = ReturnType<typeof createTabOperations>;

export function createTabOperations({ store, orvane, openFiles, drafts, toast }: WorkbenchContext) {
  // Oldest first, so the tab closed last is popped first.
  let closedTabs: ClosedTab[] = [];
  let isSaving = false;
  /** Whether the person has chosen what to see, which the tabs of the last start must not hide again. */
  let hasChosen = false;

  // Tabs of the last start are overwritten only after it is settled whether they are restored.
  const startSaving = () => {
    isSaving = true;
    let { tabs, activeKey } = store.get();
    store.subscribe(() => {
      const state = store.get();
      // The store reports every change, so the last seen values are compared by identity. That is
      // enough because a changed row is a new array.
      if (!isSaving || (state.tabs === tabs && state.activeKey === activeKey)) return;
      ({ tabs, activeKey } = state);
      saveTabs(tabs, activeKey);
    });
  };

  // Reads the store afresh, so a call after store.set sees the new row.
  const find = (key: string) => store.get().tabs.find((tab) => tab.key === key);

  /** The person now sees the task, or all compared tasks, so they are marked as read. */
  const markRead = (tab: WorkbenchTab) => {
    const state = store.get();
    const compared = tab.kind === "race" ? raceMembers(state, tab.group).map(({ id }) => id) : [];
    const seen = new Set(tab.kind === "thread" ? [tab.threadId] : compared);
    if ([...seen].some((id) => state.unreadDone.has(id))) {
      store.set({ unreadDone: new Set([...state.unreadDone].filter((id) => !seen.has(id))) });
    }
    // The summaries are not changed here; the bridge is asked to, and nobody waits for its answer.
    const threadIds = state.summaries.filter(({ id, unread }) => unread && seen.has(id)).map(({ id }) => id);
    if (threadIds.length > 0) void orvane.updateThreads({ threadIds, patch: { unread: false } });
  };

  const showSession = (tab: WorkbenchTab) => {
    hasChosen = true;
    store.set(({ sessionKey, searchOpen }) => ({
      activeKey: tab.key,
      sessionKey: tab.key,
      sendError: "",
      // An empty search field would take the focus from the next task's composer.
      searchOpen: searchOpen && sessionKey === tab.key,
    }));
    markRead(tab);
  };

  const activate = (key: string) => {
    const tab = find(key);
    if (!tab) return;
    // sessionKey stays as it is, so showSessionTab can lead back from the editor to the task.
    if (isSessionTab(tab)) showSession(tab);
    else store.set({ activeKey: key });
  };

  // The new tab takes the place in the row and the pin of the old one, so a pinned home tab
  // becomes a pinned task.
  const replaceTab = (old: WorkbenchTab, tab: WorkbenchTab) => {
    store.set(({ tabs }) => ({
      tabs: tabs.map((other) =>
        other.key === old.key ? { ...tab, ...(old.pinned && { pinned: true as const }) } : other,
      ),
    }));
    showSession(tab);
  };

  /** Nothing would be lost with such a tab. */
  const isFreeHome = (tab: WorkbenchTab) =>
    tab.kind === "home" && !tab.pinned && !drafts.has(homeDraftKey(tab.key));

  const openSessionTab = (tab: WorkbenchTab) => {
    const state = store.get();
    const active = activeTab(state);
    if (find(tab.key)) return activate(tab.key);
    // Reached only when the tab is not open yet. An untouched home tab in front is used up,
    // anything else in front keeps its place and gets the new tab after it.
    if (active && isFreeHome(active)) return replaceTab(active, tab);
    store.set({ tabs: insertTabAfter(state.tabs, tab, state.activeKey) });
    showSession(tab);
  };

  const threadTab = (threadId: string): WorkbenchTab => ({
    key: threadTabKey(threadId),
    kind: "thread",
    threadId,
  });
  const raceTab = (group: string): WorkbenchTab => ({ key: raceTabKey(group), kind: "race", group });

  /** The task that was just started from a home tab takes that tab's place, unless more is written there. */
  const openFromHome = (tab: WorkbenchTab) => {
    // The session tab and not the active one, since an editor may have come to the front while the
    // task was starting.
    const home = sessionTab(store.get());
    if (home?.kind !== "home" || drafts.has(homeDraftKey(home.key))) return openSessionTab(tab);
    replaceTab(home, tab);
  };

  const newTab = () => {
    const tab = newHomeTab();
    store.set(({ tabs, activeKey }) => ({ tabs: insertTabAfter(tabs, tab, activeKey) }));
    showSession(tab);
  };

  const newTask = () => {
    const state = store.get();
    const active = activeTab(state);
    // The home tab in front wins over the first one in the row, so asking again does not jump to
    // another. A home tab with a draft counts too.
    const home = active?.kind === "home" ? active : state.tabs.find(({ kind }) => kind === "home");
    if (home) activate(home.key);
    else newTab();
  };

  const openEditor = (place: EditorPlace) => {
    const key = editorTabKey(place);
    // A tab that is open already keeps its place and pin and takes over the new jump, even when
    // that is undefined. sessionKey is left alone.
    store.set(({ tabs, activeKey }) => ({
      tabs: tabs.some((tab) => tab.key === key)
        ? tabs.map((tab) => (tab.key === key ? { ...tab, jump: place.jump } : tab))
        : insertTabAfter(tabs, { ...place, key }, activeKey),
      activeKey: key,
    }));
  };

  // The file and the diff view of one path are two tabs of the same file, so neither is the only
  // one while both are open.
  const isOnlyTabOf = (tab: WorkbenchTab) =>
    isEditorTab(tab) &&
    !store
      .get()
      .tabs.some(
        (other) =>
          other.key !== tab.key &&
          isEditorTab(other) &&
          fileKey(other.root, other.path) === fileKey(tab.root, tab.path),
      );

  /** A tab for a new task is worth reopening only for what is written there. */
  const remember = (tab: WorkbenchTab): readonly ClosedTab[] => {
    if (tab.kind !== "home") return [{ tab }];
    // Has to be read before the next line, which forgets the draft.
    const hasDraft = drafts.has(homeDraftKey(tab.key));
    const restoreDraft = drafts.forget(homeDraftKey(tab.key));
    return hasDraft ? [{ tab, restoreDraft }] : [];
  };

  const closeTabs = (keys: ReadonlySet<string>) => {
    const { tabs, activeKey, sessionKey } = store.get();
    const closing = tabs.filter(({ key }) => keys.has(key));
    if (closing.length === 0) return;
    // With 24 remembered and 3 more closing there are 27, so the 2 oldest are dropped.
    closedTabs = [...closedTabs, ...closing.flatMap(remember)].slice(-maxClosedTabs);
    const remaining = tabs.filter(({ key }) => !keys.has(key));
    for (const tab of closing) {
      // Edits belong to the file and not to the tab, so the file is let go only with its last tab.
      const isStillShown =
        isEditorTab(tab) &&
        remaining.some((other) => isEditorTab(other) && other.root === tab.root && other.path === tab.path);
      if (isEditorTab(tab) && !isStillShown) openFiles.dispose(tab.root, tab.path);
    }
    // sessionKey needs a tab to point to, so a home tab is added when only editors, or nothing,
    // would remain.
    const next = remaining.some(isSessionTab) ? remaining : [...remaining, newHomeTab()];
    const stays = (tab: WorkbenchTab) => !keys.has(tab.key);
    const index = tabs.findIndex(({ key }) => key === activeKey);
    // The active tab stays if it can, then comes the nearest one to its right, then the nearest to
    // its left. With A B C D and B active, closing B and C shows D, and closing B, C and D shows
    // A. The last choice is the new home tab when the whole row was closed.
    const active =
      next.find(({ key }) => key === activeKey) ??
      tabs.slice(index).find(stays) ??
      tabs.slice(0, index).findLast(stays) ??
      next.at(-1);
    // The tab that comes to the front shows its own task, not the one that lay behind a closed editor.
    const session = isSessionTab(active)
      ? active
      : (next.find(({ key }) => key === sessionKey) ?? next.find(isSessionTab));
    // The send error and the search belong to the task that was shown, so they go only when the
    // session changes. Closing also ends a pending question about unsaved edits.
    store.set({
      tabs: next,
      activeKey: active?.key ?? activeKey,
      sessionKey: session?.key ?? sessionKey,
      unsavedCloseKey: undefined,
      ...(session?.key !== sessionKey && { sendError: "", searchOpen: false }),
    });
    // Closing a tab in the background shows nothing new, so nothing is marked as read then.
    if (active && active.key !== activeKey) markRead(active);
  };

  const isDirty = (tab: WorkbenchTab) => isEditorTab(tab) && openFiles.isDirty(tab.root, tab.path);

  // Once the file is saved, or its edits are undone, there is nothing left to decide.
  openFiles.store.subscribe(() => {
    const waiting = find(store.get().unsavedCloseKey ?? "");
    if (waiting && !isDirty(waiting)) store.set({ unsavedCloseKey: undefined });
  });

  return {
    activate,
    openThread: (threadId: string) => openSessionTab(threadTab(threadId)),
    openRace: (group: string) => openSessionTab(raceTab(group)),
    openStartedThread: (threadId: string) => openFromHome(threadTab(threadId)),
    openStartedRace: (group: string) => openFromHome(raceTab(group)),
    newTab,
    newTask,
    openEditor,
    closeTabs,

    /** A task made from another one stands beside it, also when that one is a home tab's neighbour. */
    openBranchedThread(threadId: string) {
      // Not openSessionTab, which would put the task in the place of an untouched home tab in
      // front.
      const tab = threadTab(threadId);
      if (!find(tab.key)) {
        store.set(({ tabs, activeKey }) => ({ tabs: insertTabAfter(tabs, tab, activeKey) }));
      }
      showSession(tab);
    },

    /** Asks first when unsaved changes would go. */
    requestClose(key: string) {
      const tab = find(key);
      // With another tab of the same file open the edits live on there, so no question is needed.
      if (tab && isOnlyTabOf(tab) && isDirty(tab)) store.set({ unsavedCloseKey: key });
      else closeTabs(new Set([key]));
    },

    closeAllBut(isKept: (tab: WorkbenchTab) => boolean) {
      const closing = store.get().tabs.filter((tab) => !isKept(tab));
      // Each tab of an edited file stays, also when there are two of them, so the message counts
      // tabs and not files.
      const dirty = closing.filter(isDirty);
      closeTabs(new Set(closing.filter((tab) => !dirty.includes(tab)).map(({ key }) => key)));
      if (dirty.length > 0) toast("warn", translate("wb.app.dirtyTabsKeptOpen", { count: dirty.length }));
    },

    async saveAndClose(key: string) {
      const tab = find(key);
      if (!isEditorTab(tab)) return;
      try {
        await openFiles.save(tab.root, tab.path);
        // Reached only when saving succeeded. After a failure the tab and its edits stay, and the
        // person sees the reason.
        closeTabs(new Set([key]));
      } catch (error) {
        toast("error", translate("wb.editor.saveFailed", { error: errorMessage(error) }));
      }
    },

    /** Tabs that can't be reopened because what they showed was deleted. */
    forgetClosed(keys: ReadonlySet<string>) {
      // Call it after closeTabs, which remembers the tabs that it closes.
      closedTabs = closedTabs.filter(({ tab }) => !keys.has(tab.key));
    },

    reopenClosedTab() {
      const { summaries } = store.get();
      // Tasks and comparisons that are no longer in the summaries are dropped for good on the way
      // to the newest one that still exists. Editor tabs are reopened without such a check.
      while (closedTabs.length > 0) {
        const closed = closedTabs.pop();
        if (!closed) break;
        const { tab } = closed;
        const isGone =
          (tab.kind === "thread" && !summaries.some(({ id }) => id === tab.threadId)) ||
          (tab.kind === "race" && !summaries.some(({ raceGroup }) => raceGroup === tab.group));
        if (isGone) continue;
        closed.restoreDraft?.();
        // The same task or file may have been opened in another way since; then its tab is just
        // shown.
        if (!find(tab.key)) {
          // The tab goes beside the active one, so an old pin would break the rule that pinned
          // tabs come first.
          store.set(({ tabs, activeKey }) => ({ tabs: insertTabAfter(tabs, unpinned(tab), activeKey) }));
        }
        return activate(tab.key);
      }
      toast("warn", translate("wb.app.noClosedTabsToReopen"));
    },

    togglePin(key: string) {
      // Pinned tabs keep their order in the row: with A pinned, then B and C, pinning C gives A C
      // B. Unpinning puts a tab in front of the unpinned ones that followed it.
      store.set(({ tabs }) => ({
        tabs: pinnedFirst(
          tabs.map((tab) => {
            if (tab.key !== key) return tab;
            return tab.pinned ? unpinned(tab) : { ...tab, pinned: true };
          }),
        ),
      }));
    },

    move: (key: string, targetKey: string, after: boolean) =>
      store.set(({ tabs }) => ({ tabs: moveTab(tabs, key, targetKey, after) })),

    cycle(step: 1 | -1) {
      const { tabs, activeKey } = store.get();
      const index = tabs.findIndex(({ key }) => key === activeKey);
      // Adding the length keeps the index from going below zero: with 4 tabs, a step back from 0
      // gives (0 - 1 + 4) % 4 = 3, and a step on from 3 gives 0.
      const tab = tabs[(index + step + tabs.length) % tabs.length];
      if (tabs.length > 1 && tab) activate(tab.key);
    },

    showSessionTab: () => activate(store.get().sessionKey),

    /** Counted from 1; without a number the last one. */
    activateNumber(number?: number) {
      // A number beyond the row finds no tab and does nothing.
      const tab = store.get().tabs.at(number === undefined ? -1 : number - 1);
      if (tab) activate(tab.key);
    },

    // Each call adds a subscription for saving, so a second one would save every change twice.
    restoreTabs() {
      const { settings, summaries } = store.get();
      if (settings?.startup === "restore") {
        const worktrees = summaries.filter(hasLiveWorktree).flatMap(({ worktree }) => worktree?.path ?? []);
        const known = {
          threadIds: new Set(summaries.map(({ id }) => id)),
          raceGroups: new Set(summaries.flatMap(({ raceGroup }) => raceGroup ?? [])),
          roots: new Set([...settings.projects.map(({ path }) => path), ...worktrees]),
        };
        const saved = mayRestoreTabs(settings.problems) ? loadSavedTabs(known) : { tabs: [], active: null };
        const { tabs: present, activeKey } = store.get();
        // The person was faster than the restore, so the saved tabs only join the row and what is
        // in front stays there. Saved thread:a and thread:b beside an open thread:b give a, then
        // b, with b still active.
        if (hasChosen || drafts.has(homeDraftKey(activeKey))) {
          const others = saved.tabs.filter((tab) => !isFreeHome(tab) && !find(tab.key));
          store.set({ tabs: pinnedFirst([...others, ...present]) });
        } else if (saved.tabs.length > 0) {
          const tabs = saved.tabs.some(isSessionTab) ? saved.tabs : [...saved.tabs, newHomeTab()];
          const firstSession = tabs.find(isSessionTab);
          // The saved active tab may not be among the restored ones; then the first task,
          // comparison or home tab is shown.
          const active = tabs.find(({ key }) => key === saved.active) ?? firstSession;
          const session = isSessionTab(active) ? active : firstSession;
          if (active && session) store.set({ tabs, activeKey: active.key, sessionKey: session.key });
        }
        // A reload shall find a new window's first tab again, with what is written in it.
        saveTabs(store.get().tabs, store.get().activeKey);
      }
      // Runs for every startup setting. Without a restore, the old saved tabs stay until the row
      // or the active tab first changes.
      startSaving();
    },
  };
}

function unpinned(tab: WorkbenchTab): WorkbenchTab {
  // The property is left out, as its type allows no false.
  const { pinned, ...rest } = tab;
  return rest;
}

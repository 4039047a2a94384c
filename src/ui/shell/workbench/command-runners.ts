/*
 * Maps command ids to what they do, in one table for each subject. Each function takes the
 * operations it needs and returns entries with a run function and, where needed, two conditions on
 * the state: isAvailable, and worksInDialogs. The entries keep no state of their own; they read
 * the store when called and change it directly or through the tab, thread, layout and conversation
 * operations.
 */
import { nextZoom, type ZoomStep, zoom } from "../../../shared/settings/zoom.ts";
import type { DetailTab } from "../../panels/panel.ts";
import { shownDetailTab } from "../panels/detail-tabs.ts";
import { type CommandRunners, isPaletteOpen } from "./commands.ts";
import type { WorkbenchContext } from "./context.ts";
import type { ConversationOperations } from "./conversation-operations.ts";
import { activeThread, editorTab, workingFolder } from "./derived.ts";
import type { LayoutOperations } from "./layout-operations.ts";
import type { Startup } from "./startup.ts";
import type { WorkbenchState } from "./state.ts";
import type { TabOperations } from "./tab-operations.ts";
import type { ThreadCommands } from "./thread-commands.ts";

/* What the window's own commands do, by subject. Panels bring their own. */

export const generalRunners = (
  { store, orvane }: WorkbenchContext,
  openSettings: (section?: string) => void,
): CommandRunners => ({
  "command-palette": {
    worksInDialogs: isPaletteOpen,
    // Palette and quick open exclude each other, so each command sets both flags. This one
    // toggles, while quick-open only opens.
    run: () => store.set(({ palette }) => ({ palette: !palette, quickOpen: false })),
  },
  "quick-open": {
    isAvailable: (state) => workingFolder(state) !== undefined,
    worksInDialogs: isPaletteOpen,
    run: () => store.set({ palette: false, quickOpen: true }),
  },
  "quick-chat": { worksInDialogs: () => true, run: () => orvane.toggleQuickWindow() },
  "open-settings": { run: () => openSettings() },
  "open-mcp-settings": { run: () => openSettings("mcp") },
  "open-skills-settings": { run: () => openSettings("skills") },
  "open-rules-settings": { run: () => openSettings("rules") },
  "open-hooks-settings": { run: () => openSettings("hooks") },
  "open-schedules-settings": { run: () => openSettings("schedules") },
});

const hasThread = (state: WorkbenchState) => activeThread(state) !== undefined;
/**
 * Compares with false on purpose: without a thread the value is undefined, and that must not count
 * as idle.
 */
const isIdle = (state: WorkbenchState) => activeThread(state)?.running === false;

export const taskRunners = (
  { store }: WorkbenchContext,
  conversation: ConversationOperations,
  thread: ThreadCommands,
): CommandRunners => ({
  "capture-screen-region": { run: conversation.captureRegion },
  "compact-context": {
    // The same minimum of two items as for the click on the context pill.
    isAvailable: (state) => isIdle(state) && (activeThread(state)?.items.length ?? 0) >= 2,
    run: conversation.compact,
  },
  "find-in-chat": {
    // Not offered while an editor tab is in front, even if there is a thread.
    isAvailable: (state) => hasThread(state) && !editorTab(state),
    run() {
      // The state comes first, as it makes the bar appear. If the field is not in the document
      // yet, the query finds null and the focus call is skipped.
      store.set({ searchOpen: true });
      // A bar that is open already does not take the focus by itself.
      document.querySelector<HTMLInputElement>("[data-find-in-chat]")?.focus();
    },
  },
  "copy-thread-markdown": { isAvailable: hasThread, run: thread.copyMarkdown },
  "copy-last-code": { isAvailable: hasThread, run: thread.copyLastCode },
  "toggle-thread-unread": { isAvailable: hasThread, run: thread.toggleUnread },
  "next-waiting-thread": {
    isAvailable: ({ approvals }) => approvals.length > 0,
    run: thread.openNextWaiting,
  },
  "open-thread-window": { isAvailable: hasThread, run: () => thread.run("open-window") },
  "toggle-thread-worktree": { isAvailable: isIdle, run: () => thread.run("toggle-worktree") },
});

export function tabRunners(
  { store }: WorkbenchContext,
  tabs: TabOperations,
  detailTabs: readonly DetailTab[],
): CommandRunners {
  const hasSeveralTabs = (state: WorkbenchState) => state.tabs.length > 1;
  // Closes one layer for each call, from the top down: the palette or quick open, then the shown
  // detail tab, then the active tab. With all three open it takes three calls to reach the tab.
  const closeFrontmost = () => {
    if (isPaletteOpen(store.get())) return store.set({ palette: false, quickOpen: false });
    const detailTab = shownDetailTab(detailTabs, store.get());
    // A detail tab may first close something inside itself. If closeInside returns true the panel
    // stays open; if it returns false or is not defined, the panel closes.
    if (!detailTab) tabs.requestClose(store.get().activeKey);
    else if (!detailTab.closeInside?.()) store.set({ panelOpen: false });
  };
  return {
    "new-task": { run: tabs.newTask },
    "new-tab": { run: tabs.newTab },
    "close-tab": { worksInDialogs: isPaletteOpen, run: closeFrontmost },
    "reopen-tab": { run: tabs.reopenClosedTab },
    "next-tab": { isAvailable: hasSeveralTabs, run: () => tabs.cycle(1) },
    "prev-tab": { isAvailable: hasSeveralTabs, run: () => tabs.cycle(-1) },
    "last-tab": { run: () => tabs.activateNumber() },
  };
}

export function viewRunners(
  { store, orvane }: WorkbenchContext,
  layout: LayoutOperations,
  startup: Startup,
): CommandRunners {
  // Steps from the stored zoom, or from the usual one while no settings are loaded. The new value
  // goes to orvane first, and the settings that come back are applied, so the window follows the
  // answer and not its own guess.
  const setZoom = async (step: ZoomStep) => {
    const uiZoom = nextZoom(store.get().settings?.uiZoom ?? zoom.usual, step);
    startup.applySettings(await orvane.setPreferences({ uiZoom }));
  };
  // The zoom commands work in every dialog; the two toggles do not ask for that.
  return {
    "toggle-sidebar": { run: () => layout.setSidebarShown((isShown) => !isShown) },
    "toggle-panel": { run: layout.togglePanel },
    "zoom-reset": { worksInDialogs: () => true, run: () => setZoom("reset") },
    "zoom-in": { worksInDialogs: () => true, run: () => setZoom("in") },
    "zoom-out": { worksInDialogs: () => true, run: () => setZoom("out") },
  };
}

/*
 * Creates the browser manager and the two things through which the engine uses it: the tools for a
 * thread, and the steps around a run, such as handing the browser over to the person. The manager
 * gets most settings as functions, so a changed preference counts from the next call on. Tools and
 * hand-overs share one record of the threads whose panel was already revealed.
 */
import { BrowserManager } from "../computer/browser/browser-manager.ts";
import { browserToolsPromptNote } from "../computer/browser/model-texts.ts";
import type { BrowserSteps, ToolSource } from "../engine/engine-parts.ts";
import type { LiveThread } from "../engine/live-thread.ts";
import { judgeBrowserFile } from "../handlers/support/browser-files.ts";
import type { Core } from "./core.ts";
import type { Workspace } from "./workspace.ts";

/** The built-in browser, and how the engine's agents reach it. */
export function startBrowser(core: Core, { knownFolders, threads }: Workspace) {
  const { desktop, settings, broadcast, dialogs } = core;
  const manager = new BrowserManager({
    openProfile: (host) => desktop.openWebProfile(host),
    // A fresh copy for each call, so windows that open or close meanwhile don't disturb a loop
    // over it.
    windows: () => [...core.windows.all],
    // The preference is a percentage: 125 becomes a factor of 1.25.
    zoom: () => settings.prefs().uiZoom / 100,
    emit: (state) => broadcast({ type: "browser", state }),
    blockedSites: () => settings.prefs().browserBlockedSites,
    // Folders, threads and patterns are collected anew for each file, so a judgement doesn't rest
    // on an outdated list.
    fileAccess: async (path) =>
      judgeBrowserFile(path, {
        roots: await knownFolders.roots(),
        threads: await threads.list(),
        ignorePatterns: settings.prefs().orvaneIgnorePatterns,
        userData: settings.userDataDir(),
      }),
    openAddress: desktop.openAddress,
    pickFiles: (isMultiple) => dialogs.pickPaths({ kind: "file", isMultiple }),
    pickSavePath: dialogs.pickSavePath,
  });
  core.onPageEnd((window) => manager.setBounds(window.id, null));
  // The manager reads the zoom only when it asks for it, so a new value has to trigger a layout.
  settings.onPreferences((changed) => changed.includes("uiZoom") && manager.layout());

  // Once for each message of the person, so that a panel which they have closed stays closed.
  const revealedFor = new WeakMap<LiveThread, string>();
  const reveal = (thread: LiveThread) => {
    const messageId = thread.state.items.findLast((item) => item.kind === "user")?.id ?? "";
    if (revealedFor.get(thread) === messageId) return;
    revealedFor.set(thread, messageId);
    broadcast({ type: "command", name: "show-browser" });
  };

  const tools: ToolSource = {
    async toolsFor(thread) {
      // Checked before the import, so the module isn't loaded for this while the browser tools are
      // off. The introduction below follows the same preference, which keeps the prompt from
      // describing tools that the agent lacks.
      if (!settings.prefs().browserTools) return [];
      const { createWebTools } = await import("../computer/browser/tools/browser-tools.ts");
      return createWebTools({ browser: manager, threadId: thread.id, reveal: () => reveal(thread) });
    },
  };
  const steps: BrowserSteps = {
    introduction: () => (settings.prefs().browserTools ? [browserToolsPromptNote] : []),
    beginHandOver(thread, reason) {
      manager.beginHandOver({ threadId: thread.id, reason });
      // Forgets the earlier reveal, so that the panel opens again even if the person closed it
      // since their last message: a hand-over needs them to see the page.
      revealedFor.delete(thread);
      reveal(thread);
    },
    endHandOver: (thread) => manager.endHandOver(thread.id),
    pageAddress: (tabId) => manager.findTab(tabId)?.page.address,
  };
  return { manager, tools, steps };
}

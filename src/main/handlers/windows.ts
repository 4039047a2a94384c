/*
 * Opens and focuses windows for the pages. The thread is looked up in the engine's list before it
 * gets a window of its own, so an id that isn't listed gives an error, not an empty window.
 */
import type { Handlers } from "../../bridge/operations.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { Windows } from "../core/windows.ts";
import type { Engine } from "../engine/engine.ts";

export const windowHandlers = (
  windows: Pick<Windows, "createThreadWindow" | "toggleQuickWindow" | "focusMainWindow">,
  engine: Pick<Engine, "listThreads">,
): Handlers<"windows"> => ({
  async openThreadWindow(threadId) {
    const threads = await engine.listThreads();
    if (!threads.some(({ id }) => id === threadId)) {
      throw new Error(translate("core.engine.errors.threadNotFound"));
    }
    windows.createThreadWindow(threadId);
    return {};
  },
  toggleQuickWindow() {
    windows.toggleQuickWindow();
    return {};
  },
  openInMainWindow(threadId) {
    // An empty id means that no particular thread is wanted, so the main window is focused without
    // one.
    windows.focusMainWindow(threadId || undefined);
    return {};
  },
});

/*
 * Carries out commands on the task in front, which is looked up in the store at the moment of the
 * call, so nothing is remembered between calls. Without a shown task they end silently, except the
 * step to the next waiting task, which works from anywhere. Changes go through the thread actions,
 * opening goes through the tab operations, and a copy ends in a toast whether it worked or not.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { threadToMarkdown } from "../../../shared/threads/thread-markdown.ts";
import { copyToClipboard } from "../../base/copy-to-clipboard.ts";
import type { WorkbenchContext } from "./context.ts";
import { activeThread, activeThreadId } from "./derived.ts";
import { lastCodeBlock } from "./last-code-block.ts";
import type { TabOperations } from "./tab-operations.ts";
import type { ThreadAction, ThreadActions } from "./thread-actions.ts";

export type ThreadCommands = ReturnType<typeof createThreadCommands>;

/** What commands do with the shown task. */
export function createThreadCommands(
  { store, orvane, toast }: WorkbenchContext,
  tabs: TabOperations,
  threads: ThreadActions,
) {
  const copy = async (text: string, done: string) =>
    (await copyToClipboard(text)) ? toast("ok", done) : toast("error", translate("wb.common.copyFailed"));

  return {
    async copyMarkdown() {
      const thread = activeThread(store.get());
      if (!thread) return;
      await copy(threadToMarkdown(thread, { hasInputs: false }), translate("wb.app.copiedThreadMarkdown"));
    },

    async copyLastCode() {
      const thread = activeThread(store.get());
      if (!thread) return;
      const code = lastCodeBlock(thread.items);
      if (code) await copy(code, translate("wb.app.copiedLastCode"));
      else toast("warn", translate("wb.app.noCodeBlockToCopy"));
    },

    async toggleUnread() {
      const summary = activeThread(store.get())?.summary;
      // A failed update ends here without the toast. `summary` was read before the update, so its
      // `unread` still holds the old value below: true there means that the task has just been
      // marked as read.
      if (!summary || !(await threads.update([summary.id], { unread: !summary.unread }))) return;
      toast("ok", translate(summary.unread ? "wb.app.markedTaskRead" : "wb.app.markedTaskUnread"));
    },

    /** The next one after the shown task, from the end on to the first. */
    openNextWaiting() {
      const { summaries, approvals } = store.get();
      const shown = summaries.findIndex(({ id }) => id === activeThreadId(store.get()));
      // The list is turned to begin behind the shown task and to end with it. With a, b, c and b
      // shown, the order is c, a, b, so b is found only when no other task waits. Without a shown
      // task the index is -1, and the whole list is searched from its start.
      const next = [...summaries.slice(shown + 1), ...summaries.slice(0, shown + 1)].find(
        ({ id, archived }) => !archived && approvals.some(({ threadId }) => threadId === id),
      );
      if (next) tabs.openThread(next.id);
      else toast("ok", translate("wb.app.noWaitingTasks"));
    },

    /** The main process stores the result with the task, and pushes it to every window. */
    async refreshPullRequest() {
      const summary = activeThread(store.get())?.summary;
      if (!summary?.pr || !summary.cwd) return;
      const { id: threadId, cwd: root, pr } = summary;
      await orvane.prStatus({ root, threadId, target: pr.url });
    },

    run(action: ThreadAction) {
      const id = activeThreadId(store.get());
      if (id) void threads.run(action, [id]);
    },
  };
}

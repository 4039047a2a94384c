/*
 * Carries out what a person chooses for one or more tasks, by asking the main process through the
 * bridge and showing its answer as a toast. Renaming and deleting only open a dialog from run;
 * deleteThreads does the real deletion, then clears tabs, state and drafts that belonged to the
 * tasks. The summaries are read from the store at the moment of each action.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { forgetScrollPosition } from "../../conversation/thread/scroll-positions.ts";
import { threadDraftKey, type WorkbenchContext } from "./context.ts";
import { raceMembers } from "./derived.ts";
import type { TabOperations } from "./tab-operations.ts";
import { raceTabKey, threadTabKey } from "./tabs.ts";

export type ThreadAction =
  | "open"
  | "open-window"
  | "toggle-unread"
  | "toggle-worktree"
  | "rename"
  | "pin"
  | "unpin"
  | "archive"
  | "unarchive"
  | "export"
  | "delete";

export interface ThreadPatch {
  readonly title?: string;
  readonly pinned?: boolean;
  readonly archived?: boolean;
  readonly unread?: boolean;
}

export type ThreadActions = ReturnType<typeof createThreadActions>;

/** What menus, banners and commands do with tasks. */
export function createThreadActions({ store, orvane, drafts, toast }: WorkbenchContext, tabs: TabOperations) {
  const summaryOf = (id: string | undefined) => store.get().summaries.find((summary) => summary.id === id);

  // Shows the error itself and returns whether it worked, so callers add only their message of
  // success.
  const update = async (threadIds: readonly string[], patch: ThreadPatch): Promise<boolean> => {
    const answer = await orvane.updateThreads({ threadIds, patch });
    if (!answer.ok) toast("error", answer.error);
    return answer.ok;
  };

  const moveWorkspace = async (id: string) => {
    const answer = await orvane.toggleThreadWorktree(id);
    if (!answer.ok) return toast("error", answer.error);
    const text =
      answer.mode === "worktree"
        ? translate("wb.app.movedToWorktree", { branch: answer.branch ?? "" })
        : translate("wb.app.movedToLocalFolder");
    toast("ok", text);
  };

  const exportThreads = async (ids: readonly string[]) => {
    const answer = await orvane.exportThreads(ids);
    // An answer of ok with a count of 0 shows no message.
    if (!answer.ok) toast("error", answer.error);
    else if (answer.count > 0) toast("ok", translate("wb.app.tasksExported", { count: answer.count }));
  };

  return {
    update,

    async run(action: ThreadAction, ids: readonly string[]): Promise<void> {
      const [first] = ids;
      // Some actions use only this first task, the others pass on the whole list.
      if (first === undefined) return;
      switch (action) {
        case "open":
          return tabs.openThread(first);
        case "open-window": {
          const answer = await orvane.openThreadWindow(first);
          return answer.ok ? undefined : toast("error", answer.error);
        }
        case "toggle-unread":
          // The first task decides for all, so a mixed selection ends up alike: if the first is
          // read and the second unread, both become unread.
          await update(ids, { unread: !summaryOf(first)?.unread });
          return;
        case "toggle-worktree":
          return moveWorkspace(first);
        case "rename":
          return store.set({
            dialog: { kind: "rename-thread", ids, initial: summaryOf(first)?.title ?? "" },
          });
        case "pin":
        case "unpin":
          await update(ids, { pinned: action === "pin" });
          return;
        case "archive":
          // Archiving also takes the pin away, and unarchiving does not bring it back.
          if (await update(ids, { archived: true, pinned: false })) {
            toast("ok", translate("wb.app.tasksArchived", { count: ids.length }));
          }
          return;
        case "unarchive":
          if (await update(ids, { archived: false })) {
            toast("ok", translate("wb.app.tasksUnarchived", { count: ids.length }));
          }
          return;
        case "export":
          return exportThreads(ids);
        case "delete":
          return store.set({ dialog: { kind: "delete-threads", ids } });
      }
    },

    /** With the tabs that showed them. A comparison's tab goes with its last member. */
    async deleteThreads(ids: readonly string[]) {
      // The new list may arrive before the answer.
      const groups = new Set(ids.flatMap((id) => summaryOf(id)?.raceGroup ?? []));
      const answer = await orvane.deleteThreads(ids);
      if (!answer.ok) return toast("error", answer.error);
      const state = store.get();
      // A comparison counts as emptied when no member is left outside the deleted ones. With
      // members a and b, deleting a keeps its tab. If the new list has arrived already, no members
      // are found and every is true, which is right as well.
      const emptied = [...groups].filter((group) =>
        raceMembers(state, group).every(({ id }) => ids.includes(id)),
      );
      const keys = new Set([...ids.map(threadTabKey), ...emptied.map(raceTabKey)]);
      tabs.closeTabs(keys);
      // Has to follow closeTabs, which has just put these tabs among those that can be reopened.
      tabs.forgetClosed(keys);
      // Does no harm when the new list is here already, and otherwise hides the tasks until it
      // comes.
      store.set(({ threadStates, summaries }) => ({
        threadStates: new Map([...threadStates].filter(([id]) => !ids.includes(id))),
        summaries: summaries.filter(({ id }) => !ids.includes(id)),
      }));
      for (const id of ids) {
        drafts.forget(threadDraftKey(id));
        forgetScrollPosition(id);
      }
      toast("ok", translate("wb.app.tasksMovedToTrash", { count: answer.deleted }));
    },
  };
}

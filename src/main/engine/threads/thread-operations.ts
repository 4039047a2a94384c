/*
 * Changes thread records on a person's request: titles, pins, archive and unread marks, the plan
 * and the pull request. Each method loads the thread through `threads`, changes its state in
 * memory and awaits `saveNow`, which pushes the thread to the windows and writes it. Changes to
 * the summary are followed by `pushList`, since the list shows summaries; pinned messages and
 * plans go without it. `autoArchive` picks threads by age and passes them to `updateThreads`.
 */
import { isDeepStrictEqual } from "node:util";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import type { PullRequest } from "../../../shared/projects/pull-requests.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { normalizePlanSteps } from "../../../shared/threads/plan-steps.ts";
import type { ThreadPatch } from "../../../shared/threads/requests.ts";
import type { EngineContext } from "../engine-context.ts";
import { withChangedItem } from "../live-thread.ts";

const titleLength = 120;
const dayMs = 86_400_000;

/** What a person changes about threads without talking to an agent. */
export function threadOperations(context: EngineContext) {
  const { settings, threads } = context;

  /** Renaming or pinning a thread doesn't count as work on it, so it keeps its place in the list. */
  async function updateThreads(threadIds: readonly string[], patch: ThreadPatch): Promise<void> {
    // One thread after the other: if loading or saving one throws, the earlier ones stay changed,
    // the later ones untouched, and the list isn't pushed.
    for (const id of threadIds) {
      const thread = await threads.load(id, "ask");
      thread.replace({ ...thread.state, summary: { ...thread.summary, ...summaryFields(patch) } });
      await threads.saveNow(thread);
    }
    await threads.pushList();
  }

  return {
    updateThreads,

    // Returns false if the thread or the message isn't there. The id is looked for among the
    // user's messages first, then among the assistant's.
    async pinMessage(threadId: string, itemId: string, isPinned: boolean): Promise<boolean> {
      const thread = await threads.loadIfThere(threadId, settings.prefs().mode);
      if (!thread) return false;
      const pinned = isPinned || undefined;
      const items =
        withChangedItem(thread.state.items, "user", itemId, { pinned }) ??
        withChangedItem(thread.state.items, "assistant", itemId, { pinned });
      if (!items) return false;
      thread.replace({ ...thread.state, items });
      await threads.saveNow(thread);
      return true;
    },

    async updateThreadPlan(threadId: string, steps: unknown): Promise<void> {
      const thread = await threads.load(threadId, settings.prefs().mode);
      if (thread.run) throw new Error(translate("core.engine.errors.planLocked"));
      thread.change({ plan: normalizePlanSteps(steps) });
      await threads.saveNow(thread);
    },

    /** Sets the pull request of the thread's branch; undefined removes it. A note counts as activity. */
    async setThreadPr(threadId: string, pr: PullRequest | undefined, note?: string): Promise<void> {
      const thread = await threads.loadIfThere(threadId, settings.prefs().mode);
      // With a note the call goes on even if the pull request is the same, so that the note gets
      // into the thread.
      if (!thread || (!note && isDeepStrictEqual(thread.summary.pr, pr))) return;
      thread.replace({ ...thread.state, summary: { ...thread.summary, pr } });
      if (note) thread.addNotice(note);
      await threads.saveNow(thread);
      await threads.pushList();
    },

    // Returns how many were archived; zero or fewer days archives nothing.
    async autoArchive(days: number): Promise<number> {
      if (days <= 0) return 0;
      const latest = Date.now() - days * dayMs;
      // Only a thread in memory can have a run, so `find` is enough and nothing is loaded for the
      // check.
      const old = (await threads.list()).filter(
        ({ id, archived, pinned, updatedAt }) =>
          !archived && !pinned && updatedAt < latest && !threads.find(id)?.run,
      );
      if (old.length > 0) {
        await updateThreads(
          old.map(({ id }) => id),
          { archived: true },
        );
      }
      return old.length;
    },
  };
}

/**
 * A field missing from the patch is left out, so the spread in `updateThreads` keeps the old
 * value. False becomes an undefined that is present, and so overwrites an earlier true.
 */
function summaryFields({ title, pinned, archived, unread }: ThreadPatch) {
  // "  Fix \n bug " becomes "Fix bug". A title of nothing but spaces throws before the thread is
  // changed.
  const name = title === undefined ? undefined : firstPart(title.trim().replace(/\s+/g, " "), titleLength);
  if (name === "") throw new Error(translate("core.engine.errors.titleEmpty"));
  return {
    ...(name !== undefined && { title: name, renamed: true }),
    ...(pinned !== undefined && { pinned: pinned || undefined }),
    ...(archived !== undefined && { archived: archived || undefined }),
    ...(unread !== undefined && { unread: unread || undefined }),
  };
}

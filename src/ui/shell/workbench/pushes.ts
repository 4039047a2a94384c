import type { CommandName, UpdateMessage } from "../../../bridge/updates.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { type ApprovalRequest, mergeApprovals } from "../../../shared/threads/approvals.ts";
import {
  type LongOutput,
  type OpenedThread,
  type OutputPortion,
  withOutputs,
} from "../../../shared/threads/long-outputs.ts";
import type { ThreadState, ThreadSummary } from "../../../shared/threads/thread.ts";
import type { WorkbenchContext } from "./context.ts";
import { activeRace, activeTab, activeThreadId, raceMembers } from "./derived.ts";
import type { WorkbenchState } from "./state.ts";
import type { TabOperations } from "./tab-operations.ts";
import { raceTabKey, threadTabKey } from "./tabs.ts";

export type Pushes = ReturnType<typeof createPushes>;

export interface PushReactions {
  /** Runs have ended: files and the account's balance may have changed. */
  onRunsEnded(): void;
  onCommand(name: CommandName): void;
}

/** Carries what the main process pushes into the state. */
export function createPushes(
  { store, orvane, toast, shownTasks }: WorkbenchContext,
  tabs: TabOperations,
  reactions: PushReactions,
) {
  const fetching = new Set<string>();

  const takeState = (thread: ThreadState) => {
    const { id } = thread.summary;
    const wasRunning = store.get().threadStates.get(id)?.running === true;
    store.set(({ threadStates, summaries }) => ({
      threadStates: new Map(threadStates).set(id, thread),
      summaries: withSummary(summaries, thread.summary, thread.running !== wasRunning),
    }));
    if (wasRunning && !thread.running) endRun(id);
  };

  const endRun = (id: string) => {
    reactions.onRunsEnded();
    if (isInSight(store.get(), id)) return;
    store.set(({ unreadDone }) => ({ unreadDone: new Set(unreadDone).add(id) }));
    void markUnread(id);
  };

  /** The mark holds for all windows, and the person may be reading the task in another one. */
  const markUnread = async (id: string) => {
    if (await shownTasks.isShown(id)) return;
    await orvane.updateThreads({ threadIds: [id], patch: { unread: true } });
  };

  const fetchOutputs = async (threadId: string) => {
    const outputs: LongOutput[] = [];
    for (let from: number | undefined = 0; from !== undefined; ) {
      const portion: OutputPortion = await orvane.getLongOutputs({ threadId, from });
      outputs.push(...portion.outputs);
      from = portion.next;
    }
    // All at once, because the conversation is computed anew with each change.
    store.set(({ threadStates }) => {
      const thread = threadStates.get(threadId);
      return thread
        ? { threadStates: new Map(threadStates).set(threadId, withOutputs(thread, outputs)) }
        : {};
    });
  };

  const fetch = async (id: string): Promise<OpenedThread | null | undefined> => {
    if (fetching.has(id)) return undefined;
    fetching.add(id);
    try {
      const opened = await orvane.openThread(id);
      // Answers and pushes come in the order in which they were sent, so this one is the latest.
      if (opened) takeState(opened.thread);
      if (opened?.isCut) void fetchOutputs(id);
      return opened;
    } finally {
      fetching.delete(id);
    }
  };

  const addApprovals = (requests: readonly ApprovalRequest[]) =>
    store.set(({ approvals }) => ({ approvals: mergeApprovals(approvals, requests) }));

  /** Tasks that are gone from the list take their states along, or they would come back with the next push. */
  const takeSummaries = (threads: readonly ThreadSummary[]) =>
    store.set(({ threadStates, summaries }) => {
      const listed = new Set(threads.map(({ id }) => id));
      const gone = summaries.filter(({ id }) => !listed.has(id) && threadStates.has(id));
      const kept = new Map(threadStates);
      for (const { id } of gone) kept.delete(id);
      return { summaries: newestFirst(threads), ...(gone.length > 0 && { threadStates: kept }) };
    });

  /** Tasks may have been deleted in another window. The shown one is closed by `loadShown`, which says so. */
  const closeDeleted = (threads: readonly ThreadSummary[]) => {
    const { summaries, sessionKey } = store.get();
    const left = new Set(threads.flatMap(({ id, raceGroup }) => [id, raceGroup]));
    const keys = summaries.flatMap(({ id, raceGroup }) => [
      ...(left.has(id) || threadTabKey(id) === sessionKey ? [] : [threadTabKey(id)]),
      ...(raceGroup && !left.has(raceGroup) ? [raceTabKey(raceGroup)] : []),
    ]);
    tabs.closeTabs(new Set(keys));
  };

  return {
    takeState,

    mergeSummaries: (threads: readonly ThreadSummary[]) =>
      store.set(({ threadStates }) => {
        const byId = new Map(threads.map((thread) => [thread.id, thread]));
        for (const { summary } of threadStates.values()) byId.set(summary.id, summary);
        return { summaries: newestFirst([...byId.values()]) };
      }),

    async loadPending() {
      addApprovals(await orvane.listApprovals());
    },

    /** Fetches what the shown tab needs and is not there yet. */
    async loadShown() {
      const state = store.get();
      const group = activeRace(state);
      if (group) {
        const missing = raceMembers(state, group).filter(({ id }) => !state.threadStates.has(id));
        await Promise.all(missing.map(({ id }) => fetch(id)));
        return;
      }
      const id = activeThreadId(state);
      if (!id || state.threadStates.has(id) || (await fetch(id)) !== null) return;
      if (activeThreadId(store.get()) !== id) return;
      tabs.closeTabs(new Set([threadTabKey(id)]));
      toast("warn", translate("wb.app.taskGoneClosedTab"));
    },

    receive(message: UpdateMessage) {
      switch (message.type) {
        case "thread":
          return takeState(message.state);
        case "threads":
          closeDeleted(message.threads);
          return takeSummaries(message.threads);
        case "approval":
          return addApprovals([message.request]);
        case "approval-cleared":
          return store.set(({ approvals }) => ({
            approvals: approvals.filter(({ approvalId }) => approvalId !== message.approvalId),
          }));
        case "account":
          return store.set({ account: message.account, accountError: "" });
        case "computer-use":
          return store.set({ computerUseThreads: message.threads });
        case "schedules":
          return store.set(({ settings }) =>
            settings ? { settings: { ...settings, schedules: message.schedules } } : {},
          );
        case "command":
          return reactions.onCommand(message.name);
      }
    },
  };
}

/** In its own tab, or in that of its comparison. */
function isInSight(state: WorkbenchState, id: string): boolean {
  const tab = activeTab(state);
  if (tab?.kind === "race") return raceMembers(state, tab.group).some((member) => member.id === id);
  return tab?.kind === "thread" && tab.threadId === id;
}

const newestFirst = (summaries: readonly ThreadSummary[]): readonly ThreadSummary[] =>
  summaries.toSorted((a, b) => b.updatedAt - a.updatedAt);

/**
 * A running task's time changes many times a second. The list takes it over only once a minute; otherwise it
 * would render as often, and running tasks would keep changing places.
 */
function withSummary(
  summaries: readonly ThreadSummary[],
  summary: ThreadSummary,
  hasStartedOrEnded: boolean,
): readonly ThreadSummary[] {
  const known = summaries.find(({ id }) => id === summary.id);
  if (known && !hasStartedOrEnded && isSameInList(known, summary)) return summaries;
  return newestFirst([...summaries.filter(({ id }) => id !== summary.id), summary]);
}

const minuteMs = 60_000;

function isSameInList(known: ThreadSummary, summary: ThreadSummary): boolean {
  if (Math.abs(summary.updatedAt - known.updatedAt) >= minuteMs) return false;
  const keys = new Set([...Object.keys(known), ...Object.keys(summary)]) as Set<keyof ThreadSummary>;
  // What the task has cost so far counts when its run has ended.
  keys.delete("updatedAt");
  keys.delete("stats");
  return [...keys].every((key) => isSameValue(known[key], summary[key]));
}

const isSameValue = (one: unknown, other: unknown): boolean =>
  one === other ||
  (typeof one === "object" && typeof other === "object" && JSON.stringify(one) === JSON.stringify(other));

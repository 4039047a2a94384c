import { randomUUID } from "node:crypto";
import type { AgentMode } from "../../shared/settings/preferences.ts";
import type { ThreadState, ThreadSummary } from "../../shared/threads/thread.ts";
import type { NoticeItem, ThreadItem } from "../../shared/threads/thread-items.ts";
import type { AgentSession } from "./agent-session.ts";
import type { Run } from "./run.ts";

type ItemKind = ThreadItem["kind"];
type ItemOf<Kind extends ItemKind> = Extract<ThreadItem, { kind: Kind }>;

/**
 * A thread in memory and its current activity. Each change makes a new record that shares all unchanged
 * objects, so that windows and files can find changes without comparing everything. Changes reach the windows
 * within 50 ms, and the disk about a second later.
 */
export class LiveThread {
  /** In force now; a person may change it in the middle of a run. */
  mode: AgentMode;
  /** Absent while the thread is idle. */
  run?: Run;
  /** Absent until the next message opens one. */
  session?: AgentSession;
  /** Resolves when the pending snapshot, before a run or after the last one, is stored. Never rejects. */
  recording?: Promise<unknown>;
  /** The next queued message would have been sent, but the person was editing it. */
  isQueueHeld = false;
  /** Queued messages that are being sent, by their ids. */
  readonly leavingQueue = new Set<string>();
  /** The notice that the account can't send images appears once per thread. */
  hasBeenToldOfImages = false;

  private record: ThreadState;
  private readonly onChange: (thread: LiveThread) => void;

  constructor(state: ThreadState, mode: AgentMode, onChange: (thread: LiveThread) => void) {
    this.record = state;
    this.mode = mode;
    this.onChange = onChange;
  }

  get id(): string {
    return this.record.summary.id;
  }

  get state(): ThreadState {
    return this.record;
  }

  get summary(): ThreadSummary {
    return this.record.summary;
  }

  /** A field that is set to undefined is removed. */
  change({
    summary,
    ...fields
  }: Partial<Omit<ThreadState, "summary">> & { summary?: Partial<ThreadSummary> }) {
    this.replace({
      ...this.record,
      ...fields,
      summary: { ...this.record.summary, ...summary, updatedAt: Date.now() },
    });
    this.onChange(this);
  }

  /** Replaces the record without notifying anyone, for changes that don't count as activity. */
  replace(state: ThreadState): void {
    this.record = state;
  }

  /** At the end, or before another item. */
  add(item: ThreadItem, beforeId?: string): void {
    const { items } = this.record;
    const index = beforeId === undefined ? -1 : items.findLastIndex(({ id }) => id === beforeId);
    this.change({ items: index < 0 ? [...items, item] : items.toSpliced(index, 0, item) });
  }

  addNotice(text: string, tone: NoticeItem["tone"] = "info", beforeId?: string): void {
    this.add({ kind: "notice", id: randomUUID(), text, tone }, beforeId);
  }

  find<Kind extends ItemKind>(kind: Kind, id: string | undefined): ItemOf<Kind> | undefined {
    // Items that change are usually near the end.
    return this.record.items.findLast((item): item is ItemOf<Kind> => item.id === id && item.kind === kind);
  }

  /** Returns false if there is no such item. */
  changeItem<Kind extends ItemKind>(
    kind: Kind,
    id: string | undefined,
    fields: Partial<ItemOf<Kind>>,
  ): boolean {
    const items = withChangedItem(this.record.items, kind, id, fields);
    if (items) this.change({ items });
    return items !== undefined;
  }
}

/** Returns undefined if there is no such item. */
export function withChangedItem<Kind extends ItemKind>(
  items: readonly ThreadItem[],
  kind: Kind,
  id: string | undefined,
  fields: Partial<ItemOf<Kind>>,
): readonly ThreadItem[] | undefined {
  const index = items.findLastIndex((item) => item.id === id && item.kind === kind);
  const item = items[index];
  return item && items.with(index, { ...item, ...fields } as ThreadItem);
}

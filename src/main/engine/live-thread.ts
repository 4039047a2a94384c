import { randomUUID } from "node:crypto";
import type { AgentMode } from "../../shared/settings/preferences.ts";
import type { ThreadState, ThreadSummary } from "../../shared/threads/thread.ts";
import type { NoticeItem, ThreadItem } from "../../shared/threads/thread-items.ts";
import type { AgentSession } from "./agent-session.ts";
import type { Run } from "./run.ts";

type ItemKind = ThreadItem["kind"];
type ItemOf<Kind extends ItemKind> = Extract<ThreadItem, { kind: Kind }>;

/**
 * A thread in memory and what it does at the moment. Each change makes a new record, in which everything
 * else stays the same object: so windows and files can tell what has changed without reading it all.
 * Windows hear of a change within 50 ms, and the disk about a second later.
 */
export class LiveThread {
  /** In force now; a person may change it in the middle of a run. */
  mode: AgentMode;
  /** Absent while nothing goes on. */
  run?: Run;
  /** Absent until the next message opens one. */
  session?: AgentSession;
  /** Settles when the folder's state before the run, or after the last one, is kept. Never rejects. */
  recording?: Promise<unknown>;
  /** That the account can't send images is said once in a thread. */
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

  /** A field that is set to undefined goes. */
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

  /** Takes a record as it is, without telling anybody: for changes that don't count as work on the thread. */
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
    // What changes stands at the end of a thread.
    return this.record.items.findLast((item): item is ItemOf<Kind> => item.id === id && item.kind === kind);
  }

  /** Answers false when there is no such item. */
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

/** Nothing when there is no such item. */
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

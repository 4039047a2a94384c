/**
 * Long outputs make up most of a long thread. A window gets them after the conversation, which therefore shows
 * sooner, and has them whole from then on.
 */
import type { ThreadState } from "./thread.ts";
import type { ThreadItem } from "./thread-items.ts";

/** The item's id, and its output. */
export type LongOutput = readonly [itemId: string, output: string];

export interface OpenedThread {
  readonly thread: ThreadState;
  /** Whether the long outputs of `thread` are cut. */
  readonly isCut: boolean;
}

export interface OutputPortion {
  readonly outputs: readonly LongOutput[];
  /** Where the next portion begins; undefined after the last one. */
  readonly next?: number;
}

/** Cards show no output before they are opened. */
const cutLength = 200;
/** Less than this is sent along at once. */
const leastCharacters = 256 * 1024;
/** Other answers pass between two portions. */
const portionCharacters = 512 * 1024;

/** The long outputs of the items from `from` on, or as many as make one portion. */
export function longOutputs({ items }: ThreadState, from: number): OutputPortion {
  const outputs: LongOutput[] = [];
  let characters = 0;
  for (const [index, item] of items.entries()) {
    const output = outputOf(item);
    if (index < from || output.length <= cutLength) continue;
    if (characters >= portionCharacters) return { outputs, next: index };
    outputs.push([item.id, output]);
    characters += output.length;
  }
  return { outputs };
}

export function cutOutputs(thread: ThreadState): OpenedThread {
  const characters = thread.items.reduce((sum, item) => sum + outputOf(item).length, 0);
  if (characters < leastCharacters) return { thread, isCut: false };
  const items = thread.items.map((item) => {
    const output = outputOf(item);
    return output.length > cutLength ? { ...item, output: output.slice(0, cutLength) } : item;
  });
  return { thread: { ...thread, items }, isCut: true };
}

/** Completes what is still cut. A newer state of the thread may have brought some of it already. */
export function withOutputs(thread: ThreadState, outputs: readonly LongOutput[]): ThreadState {
  const byId = new Map(outputs);
  const items = thread.items.map((item) => {
    const output = byId.get(item.id);
    const isCut = output !== undefined && outputOf(item) === output.slice(0, cutLength);
    return isCut ? { ...item, output } : item;
  });
  return { ...thread, items };
}

const outputOf = (item: ThreadItem): string =>
  (item.kind === "tool" || item.kind === "hook" ? item.output : undefined) ?? "";

import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";

/** What an item needs to know of the others. */
export interface ThreadFacts {
  readonly lastUserId?: string | undefined;
  /** The last answer of an idle task. */
  readonly lastAnswerId?: string | undefined;
  /** The texts that precede a turn's final answer. The last answer of an idle task is none, whatever follows it. */
  readonly remarkIds: ReadonlySet<string>;
  /** The agent is thinking, and this is what it thinks. */
  readonly liveReasoningId?: string | undefined;
  /** The error that the task can go on after. */
  readonly continuableId?: string | undefined;
  /** By the id of the answer that reports the moves. */
  readonly undoOutputs: ReadonlyMap<string, string>;
}

export function threadFacts(items: readonly ThreadItem[], running: boolean): ThreadFacts {
  const lastUser = items.findLastIndex(({ kind }) => kind === "user");
  const lastError = items.findLastIndex((item) => item.kind === "notice" && item.tone === "error");
  const last = items.at(-1);
  const lastAnswerId = running ? undefined : items.findLast(isAnswer)?.id;
  return {
    lastUserId: items[lastUser]?.id,
    lastAnswerId,
    remarkIds: remarkIds(items, lastAnswerId),
    liveReasoningId: running && last?.kind === "reasoning" ? last.id : undefined,
    continuableId: !running && lastError > lastUser ? items[lastError]?.id : undefined,
    undoOutputs: undoOutputs(items, running),
  };
}

const isAnswer = (item: ThreadItem) => item.kind === "assistant" && item.text.trim() !== "";

function remarkIds(items: readonly ThreadItem[], lastAnswerId: string | undefined): ReadonlySet<string> {
  const ids = new Set<string>();
  let text: string | undefined;
  for (const item of items) {
    if (item.kind === "user") {
      text = undefined;
    } else if (isAnswer(item)) {
      text = item.id;
    } else if (text !== undefined && (item.kind === "tool" || item.kind === "reasoning")) {
      ids.add(text);
    }
  }
  if (lastAnswerId !== undefined) ids.delete(lastAnswerId);
  return ids;
}

/** The last answer of a turn that moved files offers to move them back. */
function undoOutputs(items: readonly ThreadItem[], running: boolean): ReadonlyMap<string, string> {
  const outputs = new Map<string, string>();
  let output: string | undefined;
  let answerId: string | undefined;
  const endTurn = () => {
    if (output !== undefined && answerId !== undefined) outputs.set(answerId, output);
    output = undefined;
    answerId = undefined;
  };
  for (const item of items) {
    if (item.kind === "user") endTurn();
    else if (isAnswer(item)) answerId = item.id;
    else if (item.kind === "tool" && item.toolName === toolNames.organizeFiles && item.status === "done") {
      if (item.output?.includes("undo id:")) output = item.output;
    }
  }
  if (!running) endTurn();
  return outputs;
}

/** Passes a conversation to another agent in words, because none can read another one's session. */
import type { SeedMessage } from "../../../../shared/threads/thread.ts";
import type { ThreadItem } from "../../../../shared/threads/thread-items.ts";

const carriedLength = 24_000;

/** The latest messages and answers that fit, the oldest first. */
export function carriedMessages(items: readonly ThreadItem[]): readonly SeedMessage[] {
  return latestThatFit(
    items.flatMap((item) => {
      const isSaid = (item.kind === "user" || item.kind === "assistant") && item.text.trim() !== "";
      return isSaid ? { role: item.kind, content: item.text.trim() } : [];
    }),
  );
}

/**
 * What stands before the first prompt of a session; empty while no agent has reacted to the thread. A compaction, a
 * rewind or a branch leaves seed messages, which then stand for the items.
 */
export function carryOverPrompt(items: readonly ThreadItem[], seeds: readonly SeedMessage[] = []): string {
  if (!items.some(isReaction)) return "";
  const hasSeeds = seeds.some(({ role }) => role === "assistant");
  const messages = hasSeeds ? latestThatFit(seeds) : carriedMessages(items);
  if (messages.length === 0) return "";
  return [
    "Earlier in this task (handled by another model; for context only):",
    ...messages.map(({ role, content }) => `${role === "user" ? "User" : "Assistant"}: ${content}`),
    "---\nContinue the task. The user's new message:",
    "",
  ].join("\n\n");
}

/** A failure counts: after it people say "continue", which means nothing without the first message. */
const isReaction = (item: ThreadItem): boolean =>
  item.kind === "assistant" || item.kind === "tool" || (item.kind === "notice" && item.tone === "error");

function latestThatFit(messages: readonly SeedMessage[]): readonly SeedMessage[] {
  let length = 0;
  const tooEarly = messages.findLastIndex(({ content }) => {
    length += content.length;
    return length > carriedLength;
  });
  return messages.slice(tooEarly + 1);
}

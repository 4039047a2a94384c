/*
 * Estimates tokens from text length alone, without a tokenizer, for single texts and for the items
 * of a thread.
 */
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

export const charactersPerToken = 3.8;
/** What a tool call costs besides its result. */
const charactersPerCall = 120;

export const estimateTokens = (text: string): number => Math.ceil(text.length / charactersPerToken);

/**
 * Items of other kinds, such as notices, count as 0.
 */
export function estimateItemsTokens(items: readonly ThreadItem[]): number {
  const lengths = items.map((item) => {
    if (item.kind === "tool") {
      return (item.output?.length ?? 0) + (item.error?.length ?? 0) + charactersPerCall;
    }
    const isSaid = item.kind === "user" || item.kind === "assistant" || item.kind === "reasoning";
    return isSaid ? item.text.length : 0;
  });
  // Rounds once, over the sum: a tool call with 100 characters of output gives 220 / 3.8, so 58.
  return Math.ceil(lengths.reduce((sum, length) => sum + length, 0) / charactersPerToken);
}

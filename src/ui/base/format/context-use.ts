import type { Model } from "../../../shared/account/models.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

export interface ContextUse {
  readonly usedTokens: number;
  /** Absent for a model whose context size is unknown; the same holds for `percent`. */
  readonly limitTokens?: number;
  readonly percent?: number;
  readonly level: "low" | "warn" | "high";
}

const charactersPerToken = 3.8;
const charactersPerCall = 120;

/** How full the model's context is: as reported, or estimated from what the conversation holds. */
export function estimateContextUse(
  contextTokens: number | undefined,
  items: readonly ThreadItem[],
  model: Model | undefined,
): ContextUse {
  const usedTokens = contextTokens && contextTokens > 0 ? contextTokens : estimateTokens(items);
  const limitTokens = model?.context || model?.capacity || undefined;
  if (limitTokens === undefined) return { usedTokens, level: "low" };
  const percent = Math.round(Math.min(1, usedTokens / limitTokens) * 100);
  const level = percent >= 90 ? "high" : percent >= 75 ? "warn" : "low";
  return { usedTokens, limitTokens, percent, level };
}

function estimateTokens(items: readonly ThreadItem[]): number {
  let characters = 0;
  for (const item of items) {
    if (item.kind === "tool") {
      characters += (item.output?.length ?? 0) + (item.error?.length ?? 0) + charactersPerCall;
    } else if (item.kind === "user" || item.kind === "assistant" || item.kind === "reasoning") {
      characters += item.text.length;
    }
  }
  return Math.ceil(characters / charactersPerToken);
}

import type { UsageEvent } from "../../../agent/events.ts";
import type { Model } from "../../../shared/account/models.ts";
import { costUsd } from "../../../shared/account/money.ts";
import type { ThreadUsage } from "../../../shared/threads/thread.ts";

type Counts = Pick<UsageEvent, "inputTokens" | "outputTokens" | "cacheReadTokens">;

/** One more request. Null is the cost of a model without a price: it counts, but never as free. */
export function addUsage(usage: ThreadUsage, request: Counts, cost: number | null): ThreadUsage {
  const unpricedRequests = (usage.unpricedRequests ?? 0) + (cost === null ? 1 : 0);
  return {
    inputTokens: usage.inputTokens + request.inputTokens,
    outputTokens: usage.outputTokens + request.outputTokens,
    cacheReadTokens: usage.cacheReadTokens + request.cacheReadTokens,
    estimatedCost: cost === null ? usage.estimatedCost : (usage.estimatedCost ?? 0) + cost,
    requests: (usage.requests ?? 0) + 1,
    ...(unpricedRequests > 0 && { unpricedRequests }),
  };
}

/** By the price of the model that answered, which need not be the one that was asked. */
export function costOfRequest(
  { modelId, inputTokens, outputTokens, cacheReadTokens }: Counts & { readonly modelId?: string },
  askedModelId: string,
  models: readonly Model[],
): number | null {
  const model = modelOf(modelId, models) ?? models.find(({ id }) => id === askedModelId);
  return costUsd(model, inputTokens, outputTokens, cacheReadTokens);
}

/** Providers add the date of a version to the name under which the gateway lists the model. */
function modelOf(answered: string | undefined, models: readonly Model[]): Model | undefined {
  const listed = models.filter(({ id }) => answered === id || answered?.startsWith(`${id}-`));
  return listed.toSorted((one, other) => other.id.length - one.id.length)[0];
}

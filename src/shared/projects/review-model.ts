import type { Preferences } from "../settings/preferences.ts";
import { isLocalAgent } from "../system/local-agent-catalog.ts";

/** Returns the model that reviews changes. A review is a request to the gateway, so local agents are skipped. */
export function reviewModelId(
  { reviewModel, defaultModel }: Pick<Preferences, "reviewModel" | "defaultModel">,
  models: readonly { readonly id: string }[],
): string | undefined {
  const listed = models.map(({ id }) => id);
  return [reviewModel, defaultModel, ...listed].find((id) => id && !isLocalAgent(id)) ?? undefined;
}

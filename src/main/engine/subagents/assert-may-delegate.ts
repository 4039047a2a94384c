import { formatMoney } from "../../../shared/account/money.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/**
 * Limits, the plan and the thread's budget apply to each new sub-agent. The agent is told the reason for a
 * refusal.
 */
export async function assertMayDelegate(
  { limits, settings }: Pick<EngineContext, "limits" | "settings">,
  thread: LiveThread,
): Promise<void> {
  const { modelId, budgetUsd } = thread.summary;
  await limits.assertMayWork({ mode: thread.mode, modelIds: [modelId] });
  const spentUsd = thread.state.usage.estimatedCost;
  if (budgetUsd === null || spentUsd === null || spentUsd < budgetUsd) return;
  const money = (amount: number) => formatMoney(amount, settings.prefs());
  const amounts = { spent: money(spentUsd), budget: money(budgetUsd) };
  throw new Error(translate("core.subagents.budgetReached", amounts));
}

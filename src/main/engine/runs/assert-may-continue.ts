/*
 * Decides whether a message may start a run. The agent must fit the thread, the limits must allow
 * the model, and the thread's cost must be below its budget. A refusal is thrown, so the later
 * checks are then skipped.
 */
import { formatMoney } from "../../../shared/account/money.ts";
import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SendMessageRequest } from "../../../shared/threads/requests.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { assertAgentCanWork } from "./assert-agent-can-work.ts";

/** Checks policy, limits and the thread's own budget, which may have come with the message. */
export async function assertMayContinue(
  { limits, settings }: EngineContext,
  thread: LiveThread,
  { mode, modelId = thread.summary.modelId, budgetUsd }: SendMessageRequest,
): Promise<void> {
  assertAgentCanWork(modelId, thread.summary);
  await limits.assertMayWork({ mode, modelIds: [modelId] });
  // Stored before the comparison, so a new budget of 10 lets a thread that has cost 6 go on after
  // its old budget of 5. It stays stored even if the check below refuses.
  if (budgetUsd !== undefined) thread.change({ summary: { budgetUsd } });
  const budget = isLocalAgent(modelId) ? null : thread.summary.budgetUsd;
  // Reaching the budget exactly is enough to refuse. A cost without a price counts as 0.
  if (budget !== null && (thread.state.usage.estimatedCost ?? 0) >= budget) {
    const text = formatMoney(budget, settings.prefs());
    throw new Error(translate("core.engine.errors.budgetFullContinue", { budget: text }));
  }
}

import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { normalizePlanSteps, type PlanStep } from "../../../shared/threads/plan-steps.ts";

const planningModes: ReadonlySet<AgentMode> = new Set(["plan", "question"]);

/** A mode in which the agent may carry a plan out. Full access is never chosen for the person. */
export function modeAfterPlan(current: AgentMode, preferred: AgentMode): AgentMode {
  if (!planningModes.has(current)) return current;
  return planningModes.has(preferred) || preferred === "full" ? "ask" : preferred;
}

/** The plan as the person has edited it, for the agent. */
export function planExecutionPrompt(steps: readonly PlanStep[]): string {
  const lines = normalizePlanSteps(steps).flatMap(({ title, status, detail }, index) => [
    `${index + 1}. ${status === "done" ? "[x]" : "[ ]"} ${title}`,
    ...(detail?.split("\n").map((line) => `   ${line}`) ?? []),
  ]);
  return [translate("core.plan.executeIntro"), "", ...lines, "", translate("core.plan.executeOutro")].join(
    "\n",
  );
}

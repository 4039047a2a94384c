/*
 * Defines what a tool call has at hand and the checks that stand between it and an app. Each check
 * asks the gate and throws a ComputerHelperError on refusal, so a caller that gets past it may go
 * on. Whether an app is allowed is answered at once, while approval of a step is awaited.
 */
import type { ToolContext } from "../../../agent/tool.ts";
import type { ApprovalAnswer } from "../../../shared/threads/approvals.ts";
import { ComputerHelperError } from "../helper/json-rpc.ts";
import type { AppHints } from "./app-hints.ts";
import type { HelperAppSummary } from "./helper-records.ts";
import type { WindowUse } from "./read-window.ts";
import { findRunningApp } from "./running-apps.ts";
import type { StepGate } from "./step-gate.ts";
import type { Step } from "./steps.ts";

/** Everything that one call of a helper tool works with. */
export interface ToolUse extends WindowUse, ToolContext {
  /**
   * Optional in HelperUse but required here, so code with a ToolUse can call throwIfAborted
   * directly.
   */
  readonly signal: AbortSignal;
  readonly gate: StepGate;
  readonly hints: AppHints;
}

export const findAppRefusal = (use: ToolUse, { name, bundleId }: HelperAppSummary): string | undefined =>
  use.gate.findAppRefusal(use, [name, bundleId]);

/**
 * Returns the app it was given, so that the check can wrap the expression that finds it.
 */
export function requireAllowed(use: ToolUse, app: HelperAppSummary): HelperAppSummary {
  const refusal = findAppRefusal(use, app);
  if (refusal !== undefined) throw new ComputerHelperError(refusal);
  return app;
}

/** The model may have written only the beginning of a name, so it is the app that was found that counts. */
export const findAllowedApp = async (use: ToolUse, name: string): Promise<HelperAppSummary> =>
  requireAllowed(use, await findRunningApp(use, name));

export async function requireApprovedStep(use: ToolUse, app: string, step: Step): Promise<void> {
  requireApproved(await use.gate.approveStep(use, app, step), `this step (${step.action})`);
}

/**
 * A refused click with the reason "not now" gives "the person did not allow this step (click): not
 * now".
 */
export function requireApproved({ approved, reason }: ApprovalAnswer, what: string): void {
  if (!approved)
    throw new ComputerHelperError(`the person did not allow ${what}${reason ? `: ${reason}` : ""}`);
}

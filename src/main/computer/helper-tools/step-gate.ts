import type { ToolContext } from "../../../agent/tool.ts";
import type { ApprovalAnswer } from "../../../shared/threads/approvals.ts";

type JudgedStep = Readonly<Record<string, unknown>>;

/** The guard has judged a call by its text. The engine answers these for what turns out only as the call runs. */
export interface StepGate {
  /** Returns why the agent must keep away from the app with these names, if it must. */
  findAppRefusal(context: ToolContext, names: readonly string[]): string | undefined;
  /** May wait for the person. */
  approveStep(context: ToolContext, app: string, step: JudgedStep): Promise<ApprovalAnswer>;
  /** Whether the step's real label or menu title holds a risky word that the judged one didn't. */
  hasUnjudgedWords(judged: JudgedStep, real: JudgedStep): boolean;
  /** A Return that only opens an address or ends a line. */
  isHarmlessReturn(app: string, steps: readonly JudgedStep[], index: number): boolean;
}

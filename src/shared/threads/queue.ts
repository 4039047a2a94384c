import type { AgentMode, EffortLevel } from "../settings/preferences.ts";

/** A follow-up message that waits for the current run to end. The queue stands in sending order. */
export interface QueuedMessage {
  readonly id: string;
  /** Trimmed, never empty. */
  readonly prompt: string;
  readonly mode: AgentMode;
  readonly modelId?: string;
  readonly effort?: EffortLevel;
  /** Null removes the thread's limit, absent keeps it. */
  readonly budgetUsd?: number | null;
  /** Data URLs. */
  readonly images?: readonly string[];
  readonly files?: readonly string[];
  readonly paths?: readonly string[];
  readonly createdAt: number;
  /** The person is changing its text. It is not sent until they are done, and neither are those behind it. */
  readonly isBeingEdited?: boolean;
}

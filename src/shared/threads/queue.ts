import type { AgentMode } from "../settings/preferences.ts";
import type { MessageParts, ThreadChoices } from "./requests.ts";

/** A follow-up message that waits for the current run to end. The queue stands in sending order. */
export interface QueuedMessage extends MessageParts, ThreadChoices {
  readonly id: string;
  /** Trimmed, never empty. */
  readonly prompt: string;
  readonly mode: AgentMode;
  readonly createdAt: number;
  /** The person is changing its text. It is not sent until they are done, and neither are those behind it. */
  readonly isBeingEdited?: boolean;
}

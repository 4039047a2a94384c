import type { AgentSetup, RequestToolApproval } from "./agent.ts";
import type { Conversation } from "./conversation.ts";
import type { AgentEvent } from "./events.ts";
import type { HistoryMessage } from "./history.ts";

/** An agent's work from a message to its final answer. */
export interface Turn {
  readonly agent: AgentSetup;
  readonly conversation: Conversation;
  /** The session that the person sees; sub-agents use their parent's. */
  readonly sessionId: string;
  /** Only set for a sub-agent. */
  readonly agentId?: string;
  readonly signal: AbortSignal;
  readonly requestToolApproval: RequestToolApproval;
  emit(event: AgentEvent): void;
  /**
   * Returns the steering messages received meanwhile. If there are none after the final answer, no more are
   * accepted.
   */
  takeSteering(isLastWord: boolean): readonly HistoryMessage[];
  readonly maxRequests?: number;
}

export type TurnOutcome = "done" | "aborted";

import type { AgentSetup, RequestToolApproval } from "./agent.ts";
import type { Conversation } from "./conversation.ts";
import type { AgentEvent } from "./events.ts";
import type { HistoryMessage } from "./history.ts";

/** An agent's way from a message to its last word. */
export interface Turn {
  readonly agent: AgentSetup;
  readonly conversation: Conversation;
  /** The session that people see, also for the agents that work for it. */
  readonly sessionId: string;
  /** Only for an agent that works for another one. */
  readonly agentId?: string;
  readonly signal: AbortSignal;
  readonly requestToolApproval: RequestToolApproval;
  emit(event: AgentEvent): void;
  /** What people said meanwhile. When that is nothing and the agent had its last word, no more is taken. */
  takeSteering(isLastWord: boolean): readonly HistoryMessage[];
  readonly maxRequests?: number;
}

export type TurnOutcome = "done" | "aborted";

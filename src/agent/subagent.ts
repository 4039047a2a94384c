import type { AgentSetup, RequestToolApproval } from "./agent.ts";
import { Conversation } from "./conversation.ts";
import type { AgentEvent } from "./events.ts";
import { textOf, userMessage } from "./history.ts";
import { runTurn } from "./run-turn.ts";

export interface SubagentRequest extends AgentSetup {
  readonly task: string;
  /** The parent session; passed on to approvals and tools. */
  readonly sessionId: string;
  /** Identifies the agent to its tools. */
  readonly agentId: string;
  readonly signal: AbortSignal;
  readonly requestToolApproval: RequestToolApproval;
  readonly maxRequests?: number;
  /** Its usage events carry running totals. */
  readonly onEvent?: (event: AgentEvent) => void;
}

export interface SubagentResult {
  /** The agent's final answer, with a note if it was cut off; after an abort, the text so far. */
  readonly text: string;
  readonly finishReason: "completed" | "aborted" | "max_requests";
}

/** Runs one task with a separate agent, in a conversation of its own. Rejects if it fails. */
export async function runSubagent(request: SubagentRequest): Promise<SubagentResult> {
  const { task, signal, maxRequests = 20, onEvent = () => {} } = request;
  const conversation = new Conversation();
  await conversation.append(userMessage(task));
  let cutNote = "";
  const emit = (event: AgentEvent) => {
    const isCut = event.type === "notice" && ["output_limit", "content_filter"].includes(event.reason);
    if (isCut) cutNote = `[${event.message}]`;
    onEvent(event);
  };
  const finish = (finishReason: SubagentResult["finishReason"]): SubagentResult => {
    return { text: [lastWords(conversation), cutNote].filter(Boolean).join("\n\n"), finishReason };
  };
  try {
    const isComplete = await runTurn({
      agent: request,
      conversation,
      sessionId: request.sessionId,
      agentId: request.agentId,
      signal,
      requestToolApproval: request.requestToolApproval,
      maxRequests,
      emit,
      takeSteering: () => [],
    });
    return finish(isComplete ? "completed" : "max_requests");
  } catch (error) {
    if (signal.aborted) return finish("aborted");
    throw error;
  }
}

function lastWords({ messages }: Conversation): string {
  const spoken = messages.findLast((message) => message.role === "assistant" && textOf(message));
  return spoken ? textOf(spoken) : "";
}

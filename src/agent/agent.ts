import type { HistoryMessage } from "./history.ts";
import type { AgentTool, ToolOutput } from "./tool.ts";

/** What makes an agent, whether it leads a session or works for another agent. */
export interface AgentSetup {
  readonly connection: ModelConnection;
  /** Offered to the model in this order. Of two tools with one name the first counts. */
  readonly tools: readonly AgentTool[];
  readonly systemPrompt?: string;
  readonly hooks?: AgentHooks;
  readonly compact?: CompactHistory;
}

/** An OpenAI-compatible gateway and one of its models. */
export interface ModelConnection {
  readonly modelId: string;
  /** Requests go to "/chat/completions" below it. */
  readonly baseUrl: string;
  readonly apiKey: string;
  /** Absent: the model decides. */
  readonly reasoningEffort?: string;
  /** The size of the model's context. Without it a history is compacted only once the gateway refuses it. */
  readonly contextTokens?: number;
  /** Sends the requests; time limits are its business. */
  readonly fetch?: ModelFetch;
}

export type ModelFetch = (
  url: string,
  request: {
    readonly method: "POST";
    readonly headers: Record<string, string>;
    readonly body: string;
    readonly signal: AbortSignal;
  },
) => Promise<Response>;

export interface ToolCall {
  /** Given by the runtime, unique everywhere. */
  readonly toolCallId: string;
  readonly toolName: string;
  readonly input: unknown;
}

/** Asked before every tool call; the answer may take hours. */
export type RequestToolApproval = (call: ApprovalQuestion) => Promise<ToolApproval>;

export interface ApprovalQuestion extends ToolCall {
  readonly sessionId: string;
  /** Aborted when the agent is stopped: nobody waits for the answer any more. */
  readonly signal?: AbortSignal;
}

export interface ToolApproval {
  readonly approved: boolean;
  /** On a refusal: what the model reads as the call's result. */
  readonly reason?: string;
}

/** Called around an agent's steps, which wait for them. A hook that fails changes nothing. */
export interface AgentHooks {
  /** May change the messages of this one request; the history keeps its own. */
  beforeModel?(request: {
    readonly messages: readonly HistoryMessage[];
  }): MaybePromise<{ readonly messages: readonly HistoryMessage[] } | undefined>;
  beforeTool?(call: ToolCall): MaybePromise<void>;
  /** Also after a call that failed, not after one that was refused. */
  afterTool?(call: ToolCall, result: ToolResult): MaybePromise<ToolResultChange | undefined>;
  /** At the normal end of a run, before "done". */
  afterRun?(): MaybePromise<void>;
}

export interface ToolResult {
  readonly output: ToolOutput;
  readonly isError: boolean;
}

export interface ToolResultChange {
  /** Takes the place of the tool's output. */
  readonly output?: ToolOutput;
  /** Added to what the model reads, not to what is shown. */
  readonly context?: string;
}

/**
 * Asked for a shorter history when a request has reached the trigger size ("auto") or the gateway has
 * refused it as too long ("overflow_recovery"). Nothing keeps the history as it is.
 */
export type CompactHistory = (request: CompactionRequest) => MaybePromise<CompactedHistory | undefined>;

export interface CompactionRequest {
  readonly mode: "auto" | "overflow_recovery";
  readonly budget: { readonly request: { readonly inputTokens: number; readonly triggerTokens: number } };
  readonly messages: readonly HistoryMessage[];
  /** Those of them that the turn works on: the one that began it, and what people said since. */
  readonly instructions: readonly HistoryMessage[];
  readonly abortSignal: AbortSignal;
}

export interface CompactedHistory {
  readonly messages: readonly HistoryMessage[];
}

type MaybePromise<T> = T | Promise<T>;

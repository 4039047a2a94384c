import type { HistoryMessage } from "./history.ts";
import type { AgentTool, ToolOutput } from "./tool.ts";

/** The configuration of an agent, whether it is a session's main agent or a sub-agent. */
export interface AgentSetup {
  readonly connection: ModelConnection;
  /** Offered to the model in this order. If two tools share a name, the first wins. */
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
  /** The model's context size. Without it, the history is compacted only after the gateway rejects it. */
  readonly contextTokens?: number;
  /** Sends the requests, and is responsible for timeouts. */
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
  /** Assigned by the runtime; globally unique. */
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

interface ToolApproval {
  readonly approved: boolean;
  /** On a refusal: what the model reads as the call's result. */
  readonly reason?: string;
}

/** Awaited around an agent's steps. A hook that fails is ignored. */
export interface AgentHooks {
  /** May change the messages of this one request; the stored history is unaffected. */
  beforeModel?(request: {
    readonly messages: readonly HistoryMessage[];
  }): MaybePromise<{ readonly messages: readonly HistoryMessage[] } | undefined>;
  beforeTool?(call: ToolCall): MaybePromise<void>;
  /** Also called after a failed call, but not after a refused one. */
  afterTool?(call: ToolCall, result: ToolResult): MaybePromise<ToolResultChange | undefined>;
  /** At the normal end of a run, before "done". */
  afterRun?(): MaybePromise<void>;
}

export interface ToolResult {
  readonly output: ToolOutput;
  readonly isError: boolean;
}

export interface ToolResultChange {
  /** Replaces the tool's output. */
  readonly output?: ToolOutput;
  /** Added to what the model reads, not to what is shown. */
  readonly context?: string;
}

/**
 * Asked for a shorter history when a request reaches the trigger size ("auto") or the gateway rejects it as
 * too long ("overflow_recovery"). Returning undefined keeps the history unchanged.
 */
export type CompactHistory = (request: CompactionRequest) => MaybePromise<CompactedHistory | undefined>;

export interface CompactionRequest {
  readonly mode: "auto" | "overflow_recovery";
  readonly budget: { readonly request: { readonly inputTokens: number; readonly triggerTokens: number } };
  readonly messages: readonly HistoryMessage[];
  /** The messages that the turn is working on: the one that started it, and later steering messages. */
  readonly instructions: readonly HistoryMessage[];
  readonly abortSignal: AbortSignal;
}

export interface CompactedHistory {
  readonly messages: readonly HistoryMessage[];
}

type MaybePromise<T> = T | Promise<T>;

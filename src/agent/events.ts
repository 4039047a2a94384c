import type { ToolOutput } from "./tool.ts";

/** Events of all sessions arrive in the order in which things happened. */
export type RuntimeEvent =
  | {
      readonly type: "agent_event";
      readonly payload: { readonly sessionId: string; readonly event: AgentEvent };
    }
  /** The session ended without being asked to: the runtime was closed while it worked. */
  | { readonly type: "ended"; readonly payload: { readonly sessionId: string } };

export type AgentEvent =
  | TextEvent
  | ReasoningEvent
  | ToolEvent
  | UsageEvent
  | NoticeEvent
  /** The turn failed; the promise of its start or send rejects with the same text. */
  | { readonly type: "error"; readonly error: string }
  /** The turn ended normally. An aborted or failed one has no such event. */
  | { readonly type: "done" };

export type TextEvent =
  /** All of the text so far. */
  | { readonly type: "content_start"; readonly contentType: "text"; readonly accumulated: string }
  | { readonly type: "content_end"; readonly contentType: "text"; readonly text: string };

export type ReasoningEvent =
  /** The piece that has just arrived. */
  | { readonly type: "content_start"; readonly contentType: "reasoning"; readonly reasoning: string }
  | { readonly type: "content_end"; readonly contentType: "reasoning" };

export type ToolEvent =
  | {
      readonly type: "content_start";
      readonly contentType: "tool";
      readonly toolCallId: string;
      readonly toolName: string;
      readonly input: unknown;
    }
  | {
      readonly type: "content_end";
      readonly contentType: "tool";
      readonly toolCallId: string;
      readonly output?: ToolOutput;
      /** Why the call failed or was refused. */
      readonly error?: string;
      readonly durationMs: number;
    };

/** Follows each model request. Input includes what the provider read from its cache. */
export interface UsageEvent {
  readonly type: "usage";
  /** This request alone; its input is the size of the context. */
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cacheReadTokens: number;
  /** Since the start of the run. */
  readonly totalInputTokens: number;
  readonly totalOutputTokens: number;
  readonly totalCacheReadTokens: number;
  /** The model that answered, as the gateway names it. */
  readonly modelId?: string;
}

export interface NoticeEvent {
  readonly type: "notice";
  readonly message: string;
  /** "status" is for the log, not for the person. */
  readonly displayRole?: "status";
  readonly reason: "output_limit" | "content_filter" | "empty_answer" | "hook_failed";
}

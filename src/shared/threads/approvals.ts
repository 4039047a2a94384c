/** A tool call that waits for the person. */
export interface ApprovalRequest {
  readonly approvalId: string;
  /** The session's id when no thread is known for it. */
  readonly threadId: string;
  readonly toolCallId: string;
  readonly toolName: string;
  readonly input: unknown;
  readonly reason?: string;
  readonly critical?: true;
}

export interface ApprovalAnswer {
  readonly approved: boolean;
  /** What the agent reads; only on a refusal. */
  readonly reason?: string;
}

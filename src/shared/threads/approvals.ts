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

/** A request that is listed already keeps its place, with its latest explanation. */
export function mergeApprovals(
  listed: readonly ApprovalRequest[],
  requests: readonly ApprovalRequest[],
): readonly ApprovalRequest[] {
  return [...new Map([...listed, ...requests].map((request) => [request.approvalId, request])).values()];
}

export interface ApprovalAnswer {
  readonly approved: boolean;
  /** What the agent reads; only on a refusal. */
  readonly reason?: string;
}

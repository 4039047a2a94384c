export interface AuditLogInfo {
  readonly path: string;
  readonly entries: number;
  readonly bytes: number;
}

/** One line of the log of everything that agents wanted to do. */
export interface AuditEntry {
  /** ISO 8601. */
  readonly at: string;
  /** These four are empty without a thread. */
  readonly threadId: string;
  readonly title: string;
  readonly project: string;
  readonly mode: string;
  readonly tool: string;
  readonly detail: string;
  readonly decision: AuditDecision;
  readonly reason?: string;
}

export type AuditDecision =
  | "allowed"
  | "allowed-by-list"
  | "denied"
  | "asked"
  | "approved"
  | "declined"
  | "timeout"
  | "mcp-ok"
  | "mcp-error"
  | "hook-ok"
  | "hook-timeout"
  | "hook-error";

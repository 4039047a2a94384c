/** A tool that the model can call. What `execute` throws is what the model reads as the failure. */
export interface AgentTool {
  readonly name: string;
  readonly description: string;
  /** JSON Schema of the input. */
  readonly inputSchema: Readonly<Record<string, unknown>>;
  /** Calls run one after another, unless they are marked "parallel". */
  readonly executionMode?: "parallel";
  execute(input: unknown, context: ToolContext): Promise<ToolOutput>;
}

export interface ToolContext {
  readonly sessionId: string;
  readonly toolCallId: string;
  /** Names the sub-agent that made the call; absent for the session's own agent. */
  readonly agentId?: string;
  /** Aborted when the run is stopped: processes, requests and writes end with it. */
  readonly signal: AbortSignal;
}

export type ToolOutput = string | readonly ToolContentBlock[];

export type ToolContentBlock =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "image"; readonly data: string; readonly mediaType: string };

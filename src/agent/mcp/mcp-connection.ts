import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import type { Tool } from "@modelcontextprotocol/sdk/types.js";
import { errorMessage } from "../../shared/errors.ts";
import type { AgentTool } from "../tool.ts";
import { untilAborted } from "../until-aborted.ts";
import { readMcpResult } from "./mcp-result.ts";
import { type McpServerAddress, openTransport } from "./mcp-transport.ts";

const toolListLifetimeMs = 5_000;

export interface McpServer {
  readonly address: McpServerAddress;
  /** How the server learns who calls. */
  readonly client: { readonly name: string; readonly version: string };
  /** For connecting, and for each call. */
  readonly timeoutMs: number;
}

/** Rejects when the server can't be reached in time, and leaves nothing of the attempt behind. */
export async function connectMcpServer({
  address,
  client: us,
  timeoutMs,
}: McpServer): Promise<McpConnection> {
  const { Client } = await import("@modelcontextprotocol/sdk/client/index.js");
  const client = new Client({ ...us });
  const { transport, complaints } = await openTransport(address);
  const limit = AbortSignal.timeout(timeoutMs);
  try {
    await untilAborted(limit, client.connect(transport, { timeout: timeoutMs }));
  } catch (error) {
    await transport.close();
    const reason = errorMessage(error);
    const problem = limit.aborted ? `The server did not answer within ${timeoutMs / 1000} s.` : reason;
    throw new Error([problem, complaints()].filter(Boolean).join("\n"), { cause: error });
  }
  return new McpConnection(client, timeoutMs);
}

/** One server, until it is closed or goes away by itself; then every call fails. */
export class McpConnection {
  private readonly client: Client;
  private readonly timeoutMs: number;
  private tools?: { readonly list: Promise<readonly Tool[]>; readonly expiresAt: number };

  constructor(client: Client, timeoutMs: number) {
    this.client = client;
    this.timeoutMs = timeoutMs;
  }

  /** Asked again within a few seconds, it answers the same list. */
  listTools(): Promise<readonly Tool[]> {
    if (!this.tools || this.tools.expiresAt < performance.now()) {
      this.tools = { list: this.readTools(), expiresAt: performance.now() + toolListLifetimeMs };
    }
    return this.tools.list;
  }

  /** The server's tools as an agent calls them, under the names that the caller gives them. */
  async agentTools(nameOf: (toolName: string) => string): Promise<AgentTool[]> {
    const tools = await this.listTools();
    return tools.map((tool) => ({
      name: nameOf(tool.name),
      description: tool.description ?? "",
      inputSchema: tool.inputSchema,
      executionMode: tool.annotations?.readOnlyHint ? "parallel" : undefined,
      execute: async (input, { signal }) => {
        const call = { name: tool.name, arguments: input as Record<string, unknown> };
        return readMcpResult(
          await this.client.callTool(call, undefined, { signal, timeout: this.timeoutMs }),
        );
      },
    }));
  }

  close(): Promise<void> {
    return this.client.close();
  }

  private async readTools(): Promise<readonly Tool[]> {
    const tools: Tool[] = [];
    let cursor: string | undefined;
    do {
      const page = await this.client.listTools({ cursor }, { timeout: this.timeoutMs });
      tools.push(...page.tools);
      cursor = page.nextCursor;
    } while (cursor);
    return tools;
  }
}

import { McpConnection, type McpServer, type McpTool } from "../../../agent/mcp/mcp-connection.ts";
import { McpFailure } from "../../../agent/mcp/mcp-failure.ts";
import type { ToolOutput } from "../../../agent/tool.ts";
import { untilAborted } from "../../../agent/until-aborted.ts";
import { translate } from "../../../shared/texts/translate.ts";

export interface ServerTarget extends McpServer {
  /** Another signature needs another connection. */
  readonly signature: string;
}

interface Attempt {
  readonly signature: string;
  readonly connection: McpConnection;
  /** The first list of tools, which all callers that arrive meanwhile share. */
  readonly ready: Promise<readonly McpTool[]>;
  isConnecting: boolean;
}

/** The connection to one server: made at its first use, and again at the next use after it has failed. */
export class ServerLink {
  private current?: Attempt;
  /** The current connection, and former ones that still finish their calls. */
  private readonly connections = new Set<McpConnection>();
  /** A server may hold a port or a lock, so its successor waits until it has ended. */
  private predecessorEnd: Promise<unknown> = Promise.resolve();
  private isClosed = false;

  async listTools(target: ServerTarget, reconnect = false): Promise<readonly McpTool[]> {
    const attempt = this.attemptFor(target, reconnect);
    if (attempt.isConnecting) return attempt.ready;
    try {
      return await attempt.connection.listTools();
    } catch (error) {
      this.retire(attempt);
      if (error instanceof McpFailure && error.kind === "timeout") throw error;
      // A server that was restarted no longer knows the session.
      return this.attemptFor(target).ready;
    }
  }

  async callTool(
    target: ServerTarget,
    name: string,
    input: unknown,
    signal: AbortSignal,
  ): Promise<ToolOutput> {
    const call = async () => {
      const attempt = this.attemptFor(target);
      await untilAborted(signal, attempt.ready);
      try {
        return await attempt.connection.callTool(name, input, signal);
      } catch (error) {
        // A server that turned a call down, or whose caller was stopped, keeps its state.
        if (error instanceof McpFailure && error.kind !== "refused") this.retire(attempt);
        throw error;
      }
    };
    try {
      return await call();
    } catch (error) {
      if (error instanceof McpFailure && error.kind === "unread") return call();
      throw error;
    }
  }

  async close(): Promise<void> {
    this.isClosed = true;
    await Promise.all([...this.connections].map((connection) => connection.close()));
  }

  private attemptFor(target: ServerTarget, reconnect = false): Attempt {
    if (this.isClosed) throw new McpFailure(translate("core.mcp.failures.closed"));
    const { current } = this;
    const fits =
      current?.signature === target.signature &&
      (current.isConnecting || (current.connection.isOpen && !reconnect));
    if (current && fits) return current;
    if (current) this.retire(current);

    const connection = new McpConnection(target);
    const attempt: Attempt = {
      signature: target.signature,
      connection,
      isConnecting: true,
      ready: this.predecessorEnd
        .then(() => connection.listTools())
        .catch((error: unknown) => {
          this.retire(attempt);
          throw error;
        })
        .finally(() => {
          attempt.isConnecting = false;
        }),
    };
    this.connections.add(connection);
    this.current = attempt;
    return attempt;
  }

  private retire(attempt: Attempt): void {
    if (this.current !== attempt) return;
    this.current = undefined;
    const { connection, isConnecting } = attempt;
    const hasCalls = connection.isBusy && !isConnecting;
    const end = (hasCalls ? connection.closeWhenIdle() : connection.close())
      .catch((error: unknown) => console.error("An MCP server could not be closed:", error))
      .finally(() => this.connections.delete(connection));
    if (!hasCalls) this.predecessorEnd = end;
  }
}

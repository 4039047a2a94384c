export type McpTransport = "stdio" | "http" | "sse";

/** For connecting, and for each call. */
export const mcpTimeoutSec = { min: 5, max: 300, default: 30 };

/** A configured MCP server as windows and the agent's side see it: with the names of its secrets alone. */
export interface McpServer {
  readonly id: string;
  readonly name: string;
  readonly scope: "global" | "project";
  /** Only with the scope "project". */
  readonly projectPath?: string;
  readonly transport: McpTransport;
  readonly enabled: boolean;
  /** These two belong to "stdio". */
  readonly command?: string;
  readonly args?: readonly string[];
  /** Belongs to "http" and "sse". */
  readonly url?: string;
  readonly secretKeys: readonly string[];
  /** Names of the server's tools that are switched off. */
  readonly disabledTools: readonly string[];
  /** Absent means 30. */
  readonly timeoutSec?: number;
}

/** As the settings file keeps it. */
export interface McpServerEntry extends McpServer {
  /** Base64 of the sealed JSON map from name to value; null without secrets, or when they live in memory only. */
  readonly encryptedSecrets: string | null;
}

/** What the settings dialog sends; without an id it is a new server. */
export interface McpServerInput {
  readonly id?: string;
  readonly name: string;
  readonly scope: "global" | "project";
  readonly projectPath?: string;
  readonly transport: McpTransport;
  readonly enabled: boolean;
  readonly command?: string;
  readonly args?: readonly string[];
  readonly url?: string;
  /** Null forgets the secret; one that is not named stays. */
  readonly secrets?: Readonly<Record<string, string | null>>;
  readonly disabledTools?: readonly string[];
  readonly timeoutSec?: number;
}

export interface McpServerStatus {
  readonly id: string;
  readonly name: string;
  readonly scope: "global" | "project";
  readonly projectPath?: string;
  readonly state: "disabled" | "connecting" | "connected" | "error";
  readonly error?: string;
  readonly tools: readonly McpToolInfo[];
  /** A server of the project has the same name and takes this one's place. */
  readonly overriddenByProject?: true;
}

interface McpToolInfo {
  readonly name: string;
  readonly description: string;
  readonly enabled: boolean;
}

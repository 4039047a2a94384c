import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { translate } from "../../shared/texts/translate.ts";
import { McpFailure } from "./mcp-failure.ts";
import { watchedFetch } from "./watched-fetch.ts";

export interface StdioAddress {
  readonly transport: "stdio";
  readonly command: string;
  readonly args: readonly string[];
  readonly cwd: string;
  /** Added to the few variables that every server gets, such as PATH. */
  readonly env?: Readonly<Record<string, string>>;
}

export interface RemoteAddress {
  readonly transport: "http" | "sse";
  readonly url: string;
  /** Sent to the server's own origin only: redirects to another one are not followed. */
  readonly headers?: Readonly<Record<string, string>>;
}

export type McpServerAddress = StdioAddress | RemoteAddress;

export interface TransportEvents {
  /** The server has gone, or can't be talked to any more. */
  readonly onLost: (failure: McpFailure) => void;
  /** What a server's process writes besides its messages. */
  readonly onOutput: (text: string) => void;
}

export interface ServerTransport extends Transport {
  /** Only streamable HTTP has a session to end. */
  terminateSession?(): Promise<void>;
}

// The protocol's library takes a quarter of a second to load, which a start without servers can do without.
export async function openTransport(
  address: McpServerAddress,
  events: TransportEvents,
): Promise<ServerTransport> {
  if (address.transport === "stdio") {
    const { StdioTransport } = await import("./stdio-transport.ts");
    return new StdioTransport(address, events);
  }
  if (!URL.canParse(address.url)) throw new McpFailure(translate("core.mcp.errors.invalidUrl"));
  const url = new URL(address.url);
  const options = {
    requestInit: { headers: checkedHeaders(address) },
    redirectPolicy: "same-origin",
    fetch: watchedFetch(address, events),
  } as const;
  if (address.transport === "sse") {
    const { SSEClientTransport } = await import("@modelcontextprotocol/sdk/client/sse.js");
    return new SSEClientTransport(url, options);
  }
  const { StreamableHTTPClientTransport } = await import(
    "@modelcontextprotocol/sdk/client/streamableHttp.js"
  );
  return new StreamableHTTPClientTransport(url, options);
}

/** The platform's own complaint would quote the secret value. */
function checkedHeaders({ headers = {} }: RemoteAddress): Record<string, string> {
  for (const [name, value] of Object.entries(headers)) {
    try {
      new Headers().set(name, value);
    } catch {
      throw new McpFailure(translate("core.mcp.failures.badHeader", { name }));
    }
  }
  return { ...headers };
}

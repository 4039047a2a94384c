import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";

export type McpServerAddress =
  | {
      readonly transport: "stdio";
      readonly command: string;
      readonly args: readonly string[];
      readonly cwd: string;
      /** Added to the few variables that every server gets, such as PATH. */
      readonly env?: Readonly<Record<string, string>>;
    }
  | {
      readonly transport: "http" | "sse";
      readonly url: string;
      /** Sent to the server's own origin only: redirects to another one are not followed. */
      readonly headers?: Readonly<Record<string, string>>;
    };

export interface OpenTransport {
  readonly transport: Transport;
  /** What a server's process has written about its troubles of late. */
  readonly complaints: () => string;
}

const keptComplaints = 2_000;

// The protocol's library takes a quarter of a second to load, which a start without servers can do without.
export async function openTransport(address: McpServerAddress): Promise<OpenTransport> {
  if (address.transport === "stdio") {
    const { StdioClientTransport } = await import("@modelcontextprotocol/sdk/client/stdio.js");
    const { command, args, cwd, env } = address;
    const transport = new StdioClientTransport({
      command,
      args: [...args],
      cwd,
      env: { ...env },
      stderr: "pipe",
    });
    let complaints = "";
    transport.stderr?.on("data", (chunk: Buffer) => {
      complaints = (complaints + chunk.toString()).slice(-keptComplaints);
    });
    return { transport, complaints: () => complaints.trim() };
  }
  const url = new URL(address.url);
  const options = {
    requestInit: { headers: { ...address.headers } },
    redirectPolicy: "same-origin",
  } as const;
  const complaints = () => "";
  if (address.transport === "sse") {
    const { SSEClientTransport } = await import("@modelcontextprotocol/sdk/client/sse.js");
    return { transport: new SSEClientTransport(url, options), complaints };
  }
  const { StreamableHTTPClientTransport } = await import(
    "@modelcontextprotocol/sdk/client/streamableHttp.js"
  );
  return { transport: new StreamableHTTPClientTransport(url, options), complaints };
}

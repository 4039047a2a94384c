import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { SSEServerTransport } from "@modelcontextprotocol/sdk/server/sse.js";
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import { expect, test } from "vitest";
import type { ToolContext } from "../tool.ts";
import { connectMcpServer } from "./mcp-connection.ts";
import type { McpServerAddress } from "./mcp-transport.ts";

const context: ToolContext = { sessionId: "s", toolCallId: "c", signal: new AbortController().signal };
const client = { name: "Test", version: "1.0" };
const connect = (address: McpServerAddress, timeoutMs = 10_000) =>
  connectMcpServer({ address, client, timeoutMs });

function stdio(script: string): McpServerAddress {
  const args = ["--input-type=module", "-e", script];
  return {
    transport: "stdio",
    command: process.execPath,
    args,
    cwd: import.meta.dirname,
    env: { TOKEN: "t1" },
  };
}

async function serve(listener: RequestListener) {
  const server = createServer(listener).listen(0, "127.0.0.1");
  await once(server, "listening");
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`,
    [Symbol.asyncDispose]: async () => {
      server.closeAllConnections();
      server.close();
      await once(server, "close");
    },
  };
}

function exampleServer(): McpServer {
  const server = new McpServer({ name: "example", version: "1" });
  server.registerTool("greet", { annotations: { readOnlyHint: true } }, async () => ({
    content: [{ type: "text", text: "hello" }],
  }));
  return server;
}

test("a server's process gives an agent its tools, and ends with the connection", async () => {
  const connection = await connect(
    stdio(`
      import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
      import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";
      const server = new McpServer({ name: "example", version: "1" });
      const say = (text, isError) => async () => ({ content: [{ type: "text", text }], isError });
      server.registerTool("who", {}, say(process.env.TOKEN + " " + process.pid));
      server.registerTool("fail", {}, say("no such page", true));
      server.registerTool("hang", {}, () => new Promise(() => {}));
      await server.connect(new StdioServerTransport());
    `),
  );
  const [who, fail, hang] = await connection.agentTools((name) => `mcp__example__${name}`);
  expect(who).toMatchObject({ name: "mcp__example__who", inputSchema: { type: "object" } });
  const answer = String(await who?.execute({}, context));
  expect(answer).toMatch(/^t1 \d+$/);
  await expect(fail?.execute({}, context)).rejects.toThrow("no such page");
  const signal = AbortSignal.timeout(50);
  await expect(hang?.execute({}, { ...context, signal })).rejects.toThrow();

  await connection.close();
  expect(() => process.kill(Number(answer.split(" ")[1]), 0)).toThrow("ESRCH");
  await expect(who?.execute({}, context)).rejects.toThrow();
});

test("a server that ends at once says why, one that is silent is given up", async () => {
  await expect(connect(stdio('console.error("TOKEN is wrong"); process.exit(1)'))).rejects.toThrow(
    "TOKEN is wrong",
  );
  await expect(connect(stdio("process.stdin.resume()"), 300)).rejects.toThrow("did not answer within 0.3 s");
  const missing = { transport: "stdio", command: "no-such-server", args: [], cwd: "/" } as const;
  await expect(connect(missing)).rejects.toThrow("ENOENT");
});

test("servers are reached over HTTP and over an event stream, with their headers", async () => {
  const tokens = new Set<unknown>();
  const streams = new Map<string, SSEServerTransport>();
  await using server = await serve(async (request, response) => {
    tokens.add(request.headers["x-token"]);
    const url = new URL(request.url ?? "", "http://x");
    if (url.pathname === "/mcp") {
      const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
      await exampleServer().connect(transport);
      await transport.handleRequest(request, response);
    } else if (request.method === "GET") {
      const transport = new SSEServerTransport("/messages", response);
      streams.set(transport.sessionId, transport);
      await exampleServer().connect(transport);
    } else await streams.get(url.searchParams.get("sessionId") ?? "")?.handlePostMessage(request, response);
  });
  const headers = { "X-Token": "t1" };
  for (const address of [
    { transport: "http", url: server.url, headers },
    { transport: "sse", url: server.url.replace("/mcp", "/events"), headers },
  ] as const) {
    const connection = await connect(address);
    const [greet] = await connection.agentTools((name) => name);
    expect(greet?.executionMode).toBe("parallel");
    expect(await greet?.execute({}, context)).toBe("hello");
    await connection.close();
  }
  expect([...tokens]).toEqual(["t1"]);
});

test.each(["http", "sse"] as const)(
  "a %s server can't send its headers on to another origin",
  async (transport) => {
    const seen: unknown[] = [];
    await using other = await serve((request, response) => {
      seen.push(request.headers);
      response.end();
    });
    await using server = await serve((_request, response) => {
      response.writeHead(307, { location: other.url }).end();
    });
    await expect(connect({ transport, url: server.url, headers: { "X-Token": "t1" } })).rejects.toThrow();
    expect(seen).toEqual([]);
  },
);

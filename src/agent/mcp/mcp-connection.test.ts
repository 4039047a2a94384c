/*
 * Runs McpConnection against real servers: a scripted process over stdio, HTTP listeners that
 * answer wrongly, and servers built with the MCP library. The first operation on a connection
 * opens it, so failures to connect surface in listTools or callTool and not in the constructor.
 * Many of the expected texts pin down how a failure reads, and that tokens from the environment or
 * the headers are masked in it.
 */
import { getEventListeners, once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { SSEServerTransport } from "@modelcontextprotocol/sdk/server/sse.js";
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import { expect, onTestFinished, test } from "vitest";
import { isProcessAlive } from "../../shared/node/is-process-alive.ts";
import { McpConnection } from "./mcp-connection.ts";
import type { McpServerAddress } from "./mcp-transport.ts";
import { scriptedServer } from "./testing/mcp-servers.ts";

/**
 * Its controller is dropped, so this signal never aborts. Calls share it, which lets a test look
 * for listeners they left behind.
 */
const { signal } = new AbortController();

function connect(address: McpServerAddress, timeoutMs = 30_000) {
  const connection = new McpConnection({ address, client: { name: "Test", version: "1.0" }, timeoutMs });
  onTestFinished(() => connection.close());
  return connection;
}

const stdio = (command: string, ...args: readonly string[]) =>
  ({ transport: "stdio", command, args, cwd: "/", env: { TOKEN: "secret-token" } }) as const;
const scripted = stdio(process.execPath, scriptedServer);

async function serve(listener: RequestListener) {
  const server = createServer(listener).listen(0, "127.0.0.1");
  await once(server, "listening");
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`,
    // The close event waits for open connections, and an event stream doesn't end by itself, so
    // the connections are cut first.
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
  server.registerTool("complain", {}, async ({ requestInfo }) => ({
    content: [{ type: "text", text: `${requestInfo?.headers["x-token"]} has expired` }],
    isError: true,
  }));
  return server;
}

test("a server's process gets its secrets, and a call leaves nothing on its caller's signal", async () => {
  const connection = connect(scripted);
  // Environment values are masked in failures only, and a stdio address has no headers to mask in
  // results, so the token comes back whole.
  expect(await connection.callTool("token", {}, signal)).toBe("secret-token");
  await expect(connection.callTool("fail", {}, signal)).rejects.toMatchObject({
    message: "no such page",
    kind: "refused",
  });
  // An abort by the caller rejects with the signal's own reason, not with an McpFailure, and
  // leaves the connection open for the calls below.
  await expect(connection.callTool("hang", {}, AbortSignal.timeout(50))).rejects.toMatchObject({
    name: "TimeoutError",
  });
  expect(getEventListeners(signal, "abort")).toEqual([]);
  expect(await connection.callTool("drawing", {}, signal)).toBe("[image, image/svg+xml]");
  expect(await connection.callTool("structure", {}, signal)).toBe('{"count":2}');
});

test("the list of tools is read again when the server announces a change", async () => {
  const connection = connect(scripted);
  const before = await connection.listTools();
  expect(await connection.listTools()).toBe(before);
  await connection.callTool("grow", {}, signal);
  expect((await connection.listTools()).slice(before.length)).toMatchObject([{ name: "grown" }]);
});

test("closing ends a server behind a wrapper, also one that ignores the request to end", async () => {
  // The command after it keeps sh from replacing itself with node, so the server stays a child of
  // the wrapper. "$0" and "$1" take the two arguments that follow the script.
  const connection = connect(stdio("sh", "-c", '"$0" "$1" stubborn; true', process.execPath, scriptedServer));
  const pid = Number(await connection.callTool("pid", {}, signal));
  // Caught at once, because close rejects this call before anything awaits it.
  const hanging = connection.callTool("hang", {}, signal).catch((error: Error) => error.message);
  await connection.close();
  await expect.poll(() => isProcessAlive(pid)).toBe(false);
  expect(await hanging).toBe("The connection to the server was closed.");
});

test.each([
  ["die", "The server stopped (exit 3).\nout of luck with …"],
  ["flood", "The server sent more than 10 MB at once"],
  ["nonsense", "The server's answer does not follow the MCP protocol."],
])("a call that ends in %s says so", async (tool, reason) => {
  // For a process that stops, describe appends its last output to the reason, with the token
  // masked as "…".
  await expect(connect(scripted).callTool(tool, {}, signal)).rejects.toThrow(reason);
});

// Node reports a missing command and a missing working folder with the same ENOENT, so two of the
// rows check that they are told apart. The first row prints the name TOKEN, not its value, so
// nothing in it is masked.
test.each<[McpServerAddress, string]>([
  [stdio("sh", "-c", "echo TOKEN is wrong >&2; exit 1"), "The server stopped (exit 1).\nTOKEN is wrong"],
  [stdio("no-such-server"), 'The command "no-such-server" was not found.'],
  [{ ...scripted, cwd: "/no/such/folder" }, "The server's working folder does not exist: /no/such/folder"],
  [stdio("yes"), "The server sent more than 10 MB at once"],
  [{ transport: "http", url: "http://127.0.0.1:2/mcp" }, "127.0.0.1:2 could not be reached (ECONNREFUSED)."],
  [{ transport: "sse", url: "http://127.0.0.1:2/sse" }, "127.0.0.1:2 could not be reached (ECONNREFUSED)."],
  [
    { transport: "http", url: "http://127.0.0.1:2", headers: { Key: "a\nb" } },
    'The header "Key" has characters',
  ],
])("a server that can't be connected says why %#", async (address, reason) => {
  await expect(connect(address).listTools()).rejects.toThrow(reason);
});

test("a silent server is given up", async () => {
  // The connection's own timer fires after 300 ms, while the library gets twice that, 600 ms, so
  // the message is the connection's and not the library's.
  await expect(connect(stdio("sleep", "60"), 300).listTools()).rejects.toThrow("did not answer within 0.3 s");
});

test.each([
  ["http", 200, "No MCP server answers at this address."],
  ["sse", 200, "No MCP server answers at this address."],
  ["http", 404, "The server answered with HTTP 404. No MCP server answers"],
  ["sse", 401, "The server refused access (HTTP 401)."],
  ["http", 500, "The server answered with HTTP 500."],
] as const)("a web page at a %s address with status %d is not quoted", async (transport, status, reason) => {
  // The page repeats the Authorization header, so a failure that quoted the body would give the
  // token away.
  await using server = await serve((request, response) => {
    response
      .writeHead(status, { "content-type": "text/html" })
      .end(`<html>${request.headers.authorization}</html>`);
  });
  const headers = { Authorization: "Bearer secret-token" };
  const failure = String(await connect({ transport, url: server.url, headers }).listTools().catch(String));
  expect(failure).toContain(reason);
  expect(failure).not.toMatch(/html|secret/);
});

test("an endless answer over HTTP is cut off", async () => {
  await using server = await serve((_request, response) => {
    // Each write overfills the stream's buffer, so drain follows once it is flushed and triggers
    // the next megabyte. The answer has no end of its own.
    const write = () => response.write(" ".repeat(1_000_000));
    response.writeHead(200, { "content-type": "application/json" }).on("drain", write);
    write();
  });
  await expect(connect({ transport: "http", url: server.url }).listTools()).rejects.toThrow(
    "more than 10 MB",
  );
});

test("servers are reached over HTTP and over an event stream, with their headers", async () => {
  const tokens = new Set<unknown>();
  // An event stream stays open on its GET, while messages come as separate POSTs that name their
  // session in the query. The map leads them to the right transport.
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
  const headers = { "X-Token": "token-1" };
  for (const address of [
    { transport: "http", url: server.url, headers },
    { transport: "sse", url: server.url.replace("/mcp", "/events"), headers },
  ] as const) {
    const connection = connect(address);
    expect(await connection.callTool("greet", {}, signal)).toBe("hello");
    // token-1 has seven characters: enough to be masked in a failure, where the minimum is 4, but
    // not in a result, where it is 16.
    await expect(connection.callTool("complain", {}, signal)).rejects.toThrow(/^… has expired$/);
    await connection.close();
  }
  expect([...tokens]).toEqual(["token-1"]);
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
      // A 307 keeps method and body, and fetch drops Authorization when the origin changes but not
      // a header such as X-Token. A different port is enough to make another origin.
      response.writeHead(307, { location: other.url }).end();
    });
    await expect(
      connect({ transport, url: server.url, headers: { "X-Token": "token-1" } }).listTools(),
    ).rejects.toThrow(`redirects to ${other.url}, which is not followed`);
    // Empty means that the other server got no request at all, with or without the header.
    expect(seen).toEqual([]);
  },
);

import { setMaxListeners } from "node:events";
import { setTimeout as wait } from "node:timers/promises";
import { stripVTControlCharacters } from "node:util";
import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import type { RequestOptions } from "@modelcontextprotocol/sdk/shared/protocol.js";
import type { Tool } from "@modelcontextprotocol/sdk/types.js";
import { translate } from "../../shared/texts/translate.ts";
import type { ToolOutput } from "../tool.ts";
import { untilAborted } from "../until-aborted.ts";
import { McpFailure, maskerOf, timeoutFailure, toFailure } from "./mcp-failure.ts";
import { readMcpResult } from "./mcp-result.ts";
import { type McpServerAddress, openTransport, type ServerTransport } from "./mcp-transport.ts";

const toolListLifetimeMs = 5_000;
const maxToolPages = 100;
const sessionEndMs = 500;
/** More is kept than shown, so that a secret is masked before it could be cut in half. */
const outputChars = { kept: 8_000, shown: 600 };
/** A result is the agent's material, in which a short header value such as a name may well belong. */
const minSecretLength = { inFailures: 4, inResults: 16 };

export type McpTool = Tool;

interface ToolList {
  readonly list: Promise<readonly McpTool[]>;
  expiresAt: number;
}

export interface McpServer {
  readonly address: McpServerAddress;
  /** How this application identifies itself to the server. */
  readonly client: { readonly name: string; readonly version: string };
  /** For connecting, and for each call. */
  readonly timeoutMs: number;
  /** The server has announced that it has other tools now. */
  onToolsChange?(): void;
}

/** One server, until it is closed or goes away by itself. Operations reject with an `McpFailure`, free of secrets. */
export class McpConnection {
  private readonly server: McpServer;
  private readonly maskFailure: (text: string) => string;
  private readonly maskResult: (text: string) => string;
  /** Aborted with the failure that ended the connection. */
  private readonly life = new AbortController();
  private readonly requests = new Set<Promise<unknown>>();
  private opening?: Promise<Client>;
  private transport?: ServerTransport;
  private closing?: Promise<void>;
  private tools?: ToolList;
  private announcesChanges = false;
  private output = "";

  constructor(server: McpServer) {
    const { address } = server;
    const headers = address.transport === "stdio" ? undefined : address.headers;
    this.server = server;
    this.maskFailure = maskerOf(
      address.transport === "stdio" ? address.env : headers,
      minSecretLength.inFailures,
    );
    this.maskResult = maskerOf(headers, minSecretLength.inResults);
    // Every pending request listens to this signal.
    setMaxListeners(0, this.life.signal);
  }

  get isOpen(): boolean {
    return !this.life.signal.aborted;
  }

  get isBusy(): boolean {
    return this.requests.size > 0;
  }

  /** Connects at its first call. The list is reused for a few seconds, or until the server announces a change. */
  listTools(): Promise<readonly McpTool[]> {
    if (!this.tools || this.tools.expiresAt < performance.now()) {
      const tools: ToolList = {
        expiresAt: Number.POSITIVE_INFINITY,
        list: this.request(readTools).finally(() => {
          if (!this.announcesChanges) tools.expiresAt = performance.now() + toolListLifetimeMs;
        }),
      };
      this.tools = tools;
    }
    return this.tools.list;
  }

  callTool(name: string, input: unknown, signal: AbortSignal): Promise<ToolOutput> {
    const call = { name, arguments: input as Record<string, unknown> };
    return this.request(
      async (client, options) =>
        readMcpResult(await client.callTool(call, undefined, options), this.maskResult),
      signal,
    );
  }

  /** Fails the requests under way. Resolves when no process of the server is left. */
  close(reason = new McpFailure(translate("core.mcp.failures.closed"))): Promise<void> {
    this.life.abort(reason);
    this.closing ??= this.closeTransport();
    return this.closing;
  }

  /** Waits for pending requests before closing. */
  async closeWhenIdle(): Promise<void> {
    await Promise.allSettled(this.requests);
    await this.close();
  }

  private async closeTransport(): Promise<void> {
    // Ending the session is a courtesy, for which the server may be gone already.
    const sessionEnd = Promise.allSettled([this.transport?.terminateSession?.()]);
    await Promise.race([sessionEnd, wait(sessionEndMs, undefined, { ref: false })]);
    await this.transport?.close();
  }

  private async open(options: RequestOptions): Promise<Client> {
    const [{ Client }, transport] = await Promise.all([
      import("@modelcontextprotocol/sdk/client/index.js"),
      openTransport(this.server.address, {
        onLost: (failure) => void this.close(failure),
        onOutput: (text) => {
          this.output = (this.output + text).slice(-outputChars.kept);
        },
      }),
    ]);
    this.life.signal.throwIfAborted();
    this.transport = transport;
    const client = new Client({ ...this.server.client });
    client.fallbackNotificationHandler = async ({ method }) => {
      if (method !== "notifications/tools/list_changed") return;
      this.tools = undefined;
      this.server.onToolsChange?.();
    };
    await client.connect(transport, { timeout: options.timeout });
    // Over HTTP an announcement can be lost, and asking again also finds a session that has ended.
    this.announcesChanges =
      this.server.address.transport === "stdio" &&
      client.getServerCapabilities()?.tools?.listChanged === true;
    return client;
  }

  private async request<Result>(
    send: (client: Client, options: RequestOptions) => Promise<Result>,
    callerSignal?: AbortSignal,
  ): Promise<Result> {
    const { timeoutMs } = this.server;
    // The library never removes its listener from a signal, so it gets one that ends with the request.
    const controller = new AbortController();
    setMaxListeners(maxToolPages + 1, controller.signal);
    const timer = setTimeout(() => controller.abort(timeoutFailure(timeoutMs)), timeoutMs);
    const options = { signal: controller.signal, timeout: 2 * timeoutMs };
    this.opening ??= this.open(options);
    const answer = untilAborted(
      controller.signal,
      this.opening.then((client) => send(client, options)),
    );
    const request = untilAborted(this.life.signal, answer);
    this.requests.add(request);
    try {
      return await (callerSignal ? untilAborted(callerSignal, request) : request);
    } catch (error) {
      if (!callerSignal?.aborted) throw this.describe(toFailure(error));
      controller.abort(callerSignal.reason);
      throw callerSignal.reason;
    } finally {
      clearTimeout(timer);
      this.requests.delete(request);
    }
  }

  /** Without a `cause`, which could carry a secret into a log. */
  private describe({ message, kind }: McpFailure): McpFailure {
    const output = this.maskFailure(stripVTControlCharacters(this.output)).trim().slice(-outputChars.shown);
    const reason = this.maskFailure(message);
    return new McpFailure(kind === "refused" || output === "" ? reason : `${reason}\n${output}`, kind);
  }
}

/** The library's own `listTools` compiles every output schema at each call, which blocks for a long time. */
async function readTools(client: Client, options: RequestOptions): Promise<readonly McpTool[]> {
  if (!client.getServerCapabilities()?.tools) return [];
  const { ListToolsResultSchema } = await import("@modelcontextprotocol/sdk/types.js");
  const tools: McpTool[] = [];
  let cursor: string | undefined;
  for (let page = 0; page < maxToolPages; page++) {
    const answer = await client.request(
      { method: "tools/list", params: { cursor } },
      ListToolsResultSchema,
      options,
    );
    // A tool that runs only as a background task can't be called in the ordinary way.
    tools.push(...answer.tools.filter(({ execution }) => execution?.taskSupport !== "required"));
    cursor = answer.nextCursor;
    if (!cursor) return tools;
  }
  throw new McpFailure(translate("core.mcp.failures.badAnswer"));
}

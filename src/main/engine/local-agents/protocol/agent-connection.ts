import { setTimeout as wait } from "node:timers/promises";
import {
  type ClientConnection,
  client,
  type InitializeResponse,
  PROTOCOL_VERSION,
  type RequestPermissionRequest,
  type SessionUpdate,
} from "@agentclientprotocol/sdk";
import { AgentExitError, isAuthRequiredError } from "./agent-errors.ts";
import { type AgentLaunchSpec, AgentProcess } from "./agent-process.ts";
import { messageStream, UnreadableOutputError } from "./message-stream.ts";

export interface AgentListener {
  onUpdate(update: SessionUpdate): void;
  /** Resolves with the id of the chosen option; without one the request counts as cancelled. */
  onPermission(request: RequestPermissionRequest, signal: AbortSignal): Promise<string | undefined>;
  /** The agent has a reason to say nothing for long, such as a command that runs. */
  mayBeSilent(): boolean;
}

/** An agent that follows text which is no message with this much silence has lost the protocol. */
const straySilenceMs = 60_000;
/** After its output has ended, a process gets this long to say why. */
const lastWordsMs = 500;

/** The Agent Client Protocol with one agent process, of which the application is the client. */
export class AgentConnection {
  private readonly process: AgentProcess;
  private readonly connection: ClientConnection;
  private readonly exitLineCount: number;
  private silenceTimer: NodeJS.Timeout | undefined;

  constructor(spec: AgentLaunchSpec, cwd: string, listener: AgentListener, exitLineCount = 3) {
    this.exitLineCount = exitLineCount;
    this.process = new AgentProcess(spec, cwd);
    const stream = messageStream(this.process, {
      onMessage: () => clearTimeout(this.silenceTimer),
      onStrayLine: (error) => {
        clearTimeout(this.silenceTimer);
        const giveUp = () => listener.mayBeSilent() || this.connection.close(error);
        this.silenceTimer = setTimeout(giveUp, straySilenceMs).unref();
      },
    });
    this.connection = client({ name: "Tavrino" })
      .onNotification("session/update", ({ params }) => listener.onUpdate(params.update))
      .onRequest("session/request_permission", async ({ params, signal }) => {
        const optionId = await listener.onPermission(params, signal);
        return {
          outcome: optionId === undefined ? { outcome: "cancelled" } : { outcome: "selected", optionId },
        };
      })
      .connect(stream);
    // Nobody would see what an agent does without its connection.
    void this.connection.closed.then(() => this.lastWords()).then(() => this.process.end());
  }

  get isOpen(): boolean {
    return !this.connection.signal.aborted;
  }

  /** Rejects with the agent's error, or with the reason why the connection has ended. */
  async request<Response = unknown>(method: string, params: object): Promise<Response> {
    try {
      return await this.connection.agent.request<Response>(method, params);
    } catch (error) {
      const { aborted, reason } = this.connection.signal;
      // An error with a numeric code is the agent's own answer.
      if (!aborted || typeof (error as { code?: unknown }).code === "number") throw error;
      throw reason instanceof UnreadableOutputError ? reason : new AgentExitError(await this.lastWords());
    }
  }

  async notify(method: string, params: object): Promise<void> {
    if (this.isOpen) await this.connection.agent.notify(method, params);
  }

  /** Agents get no file system and no terminal from the application: they work on the files themselves. */
  initialize(): Promise<InitializeResponse> {
    return this.request("initialize", {
      protocolVersion: PROTOCOL_VERSION,
      clientCapabilities: { fs: { readTextFile: false, writeTextFile: false }, terminal: false },
      clientInfo: { name: "Tavrino", version: "desktop" },
    });
  }

  /** Codex uses a key from its environment only after it was told to authenticate with it. */
  async newSession(cwd: string, { authMethods = [] }: InitializeResponse, hasKey: boolean): Promise<unknown> {
    const create = () => this.request("session/new", { cwd, mcpServers: [] });
    try {
      return await create();
    } catch (error) {
      const method = authMethods.find(({ id }) => /api[-_]?key/i.test(id));
      if (!hasKey || !method || !isAuthRequiredError(error)) throw error;
      await this.request("authenticate", { methodId: method.id });
      return create();
    }
  }

  /** Resolves when nothing of the agent runs any more. */
  close(): Promise<void> {
    clearTimeout(this.silenceTimer);
    this.connection.close();
    return this.process.end();
  }

  private async lastWords(): Promise<string> {
    await Promise.race([this.process.closed, wait(lastWordsMs, undefined, { ref: false })]);
    return this.process.describeExit(this.exitLineCount);
  }
}

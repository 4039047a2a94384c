import { setTimeout as wait } from "node:timers/promises";
import type { ContentBlock, PromptResponse, SessionUpdate, StopReason } from "@agentclientprotocol/sdk";
import { isRecord } from "../../../../shared/is-record.ts";
import type { AgentMode } from "../../../../shared/settings/preferences.ts";
import { AgentConnection, type AgentListener } from "./agent-connection.ts";
import type { AgentLaunchSpec } from "./agent-process.ts";
import { UnreadableOutputError } from "./message-stream.ts";
import { agentModeFor, changeRequest, readSetting, type SessionSetting } from "./session-settings.ts";

export interface PromptImage {
  readonly mimeType: string;
  readonly data: string;
}

/** An agent that has not ended its turn this long after a cancellation is ended by force. */
const cancelGraceMs = 400;

/** One conversation with a local agent. Its process starts with this object and lives until `close`. */
export class LocalAgentSession {
  private readonly connection: AgentConnection;
  private readonly cwd: string;
  private sessionId = "";
  private supportsImages = false;
  private mode = readSetting(undefined, "mode");
  private model = readSetting(undefined, "model");
  /** The agent's own choice. */
  private defaultModel: string | undefined;
  /** What the agent says between turns, and after a turn was cancelled, has no listener. */
  private listener: AgentListener | undefined;
  private turn: Promise<unknown> | undefined;

  constructor(spec: AgentLaunchSpec, cwd: string) {
    this.cwd = cwd;
    this.connection = new AgentConnection(spec, cwd, {
      onUpdate: (update) => this.takeUpdate(update),
      onPermission: async (request, signal) => this.listener?.onPermission(request, signal),
      mayBeSilent: () => this.listener?.mayBeSilent() ?? true,
    });
  }

  get isAlive(): boolean {
    return this.connection.isOpen;
  }

  /** Does nothing for a session that is open. */
  async open(hasKey: boolean): Promise<void> {
    if (this.sessionId) return;
    const about = await this.connection.initialize();
    const session = await this.connection.newSession(this.cwd, about, hasKey);
    if (!isRecord(session) || typeof session.sessionId !== "string") throw unreadable(session);
    this.sessionId = session.sessionId;
    this.supportsImages = about.agentCapabilities?.promptCapabilities?.image === true;
    this.mode = readSetting(session, "mode");
    this.model = readSetting(session, "model");
    this.defaultModel = this.model.current;
  }

  async applyMode(threadMode: AgentMode): Promise<void> {
    const current = await this.change(this.mode, agentModeFor(threadMode, this.mode));
    if (current) this.mode = { ...this.mode, current };
  }

  /** A model that the agent doesn't offer is not set. Without one, the agent's own choice is. */
  async applyModel(model = this.defaultModel): Promise<void> {
    const current = await this.change(this.model, model);
    if (current) this.model = { ...this.model, current };
  }

  /** Resolves at the end of the turn. */
  async prompt(text: string, images: readonly PromptImage[], listener: AgentListener): Promise<StopReason> {
    const pictures = this.supportsImages ? images.map((image) => ({ type: "image", ...image }) as const) : [];
    const prompt: ContentBlock[] = [{ type: "text", text }, ...pictures];
    const params = { sessionId: this.sessionId, prompt };
    const turn = this.connection.request<PromptResponse | null>("session/prompt", params);
    this.listener = listener;
    this.turn = turn;
    try {
      const response = await turn;
      if (typeof response?.stopReason !== "string") throw unreadable(response);
      return response.stopReason;
    } finally {
      this.listener = undefined;
      this.turn = undefined;
    }
  }

  /** Resolves when the agent works no more. The session stays open only if the agent ends its turn in time. */
  async cancel(): Promise<void> {
    const { turn, sessionId } = this;
    this.listener = undefined;
    if (!turn) return sessionId ? undefined : this.close();
    const ending = Promise.allSettled([turn, this.connection.notify("session/cancel", { sessionId })]);
    if (!(await Promise.race([ending, wait(cancelGraceMs)]))) await this.close();
  }

  close(): Promise<void> {
    this.listener = undefined;
    return this.connection.close();
  }

  /** Returns the value if it had to be set. */
  private async change(setting: SessionSetting, value: string | undefined): Promise<string | undefined> {
    const isOffered = setting.options.some((option) => option.value === value);
    if (value === undefined || !isOffered || value === setting.current) return undefined;
    const [method, params] = changeRequest(setting, value);
    await this.connection.request(method, { sessionId: this.sessionId, ...params });
    return value;
  }

  /** An agent may change its mode by itself, which the next turn has to undo. */
  private takeUpdate(update: SessionUpdate): void {
    if (update.sessionUpdate === "current_mode_update") {
      this.mode = { ...this.mode, current: update.currentModeId };
    } else if (update.sessionUpdate === "config_option_update") {
      const mode = readSetting(update, "mode");
      if (mode.isConfigOption) this.mode = mode;
    } else {
      this.listener?.onUpdate(update);
    }
  }
}

const unreadable = (answer: unknown) => new UnreadableOutputError(JSON.stringify(answer) ?? "");

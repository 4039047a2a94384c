import type { AgentSetup, RequestToolApproval } from "./agent.ts";
import type { RuntimeEvent } from "./events.ts";
import type { HistoryMessage } from "./history.ts";

export interface RuntimeOptions {
  /** Sessions are kept here. */
  readonly dataFolder: string;
  readonly requestToolApproval: RequestToolApproval;
}

/**
 * Agents at work. A session is a conversation with one agent; a turn takes it from a message to the
 * agent's last word, over as many model requests and tool calls as that needs.
 */
export interface Runtime {
  /** Answers as soon as the session exists; its first turn goes on. */
  start(request: StartRequest): Promise<StartedSession>;
  /** Settles at the end of the turn, and rejects when that failed. A steering message is answered at once. */
  send(request: SendRequest): Promise<SendOutcome>;
  /** Ends the turn and everything that it does. The session stays usable. */
  abort(sessionId: string, reason?: string): Promise<void>;
  /** Ends the session: no event of it follows. What was said stays on disk. */
  stop(sessionId: string): Promise<void>;
  /** What was said, also by sessions of an earlier start of the program; nothing for an unknown session. */
  readLiveMessages(sessionId: string): Promise<readonly HistoryMessage[] | undefined>;
  /** A new session that knows what was said before a run of another one. It waits for its first message. */
  restore(request: RestoreRequest): Promise<RestoredSession>;
  /** Answers a function that ends the subscription. */
  subscribe(listener: (event: RuntimeEvent) => void): () => void;
  dispose(): Promise<void>;
}

export interface UserMessage {
  readonly prompt: string;
  /** Data addresses. */
  readonly userImages?: readonly string[];
}

export interface StartRequest extends AgentSetup, UserMessage {
  /** An earlier conversation that the session goes on with. */
  readonly initialMessages?: readonly HistoryMessage[];
  readonly checkpoint?: string;
}

export interface StartedSession {
  readonly sessionId: string;
  /** Settles as `send` does for later turns. */
  readonly turn: Promise<TurnOutcome>;
}

export interface SendRequest extends UserMessage {
  readonly sessionId: string;
  /** "steer" puts the message into the turn that is under way. */
  readonly delivery?: "steer";
  /** Kept with the run, such as the name of a snapshot of the workspace; `restore` gives it back. */
  readonly checkpoint?: string;
}

export type TurnOutcome = "done" | "aborted";

/** "missed": the turn was over already, and the message is still the caller's to deliver. */
export type SendOutcome = TurnOutcome | "steered" | "missed";

export interface RestoreRequest extends AgentSetup {
  readonly sessionId: string;
  /** The runs of a session are counted from 1: its start, then each `send` that began a turn. */
  readonly runCount: number;
}

export interface RestoredSession {
  readonly sessionId: string;
  /** As given with the run. The workspace is the caller's to put back. */
  readonly checkpoint?: string;
}

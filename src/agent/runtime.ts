import { join } from "node:path";
import { Emitter } from "../shared/emitter.ts";
import type { AgentSetup, RequestToolApproval } from "./agent.ts";
import { Conversation } from "./conversation.ts";
import type { RuntimeEvent } from "./events.ts";
import { type HistoryMessage, interruptedCall, repairToolCalls, userMessage } from "./history.ts";
import { HistoryLog } from "./history-log.ts";
import { Session } from "./session.ts";
import { newSessionId, ownerOf, SessionFiles } from "./session-files.ts";
import type { TurnOutcome } from "./turn.ts";

export interface RuntimeOptions {
  /** Sessions are kept here. */
  readonly dataFolder: string;
  readonly requestToolApproval: RequestToolApproval;
}

/**
 * Runs agents. A session is a conversation with one agent; a turn takes it from a message to the agent's
 * final answer, with as many model requests and tool calls as needed.
 */
export interface Runtime {
  /** Resolves as soon as the session exists; its first turn continues in the background. */
  start(request: StartRequest): Promise<StartedSession>;
  /**
   * Resolves at the end of the turn, and rejects if the turn fails. For a steering message it resolves at
   * once.
   */
  send(request: SendRequest): Promise<SendOutcome>;
  /** Ends the turn and everything that it does. The session stays usable. */
  abort(sessionId: string, reason?: string): Promise<void>;
  /** Ends the session; no further events follow. Its history stays on disk. */
  stop(sessionId: string): Promise<void>;
  /** Whether the session can take a message. Its history can be on the disk alone, and deleted there. */
  canContinue(sessionId: string): Promise<boolean>;
  /**
   * Returns a session's history, also from an earlier start of the program; undefined for an unknown session.
   */
  readLiveMessages(sessionId: string): Promise<readonly HistoryMessage[] | undefined>;
  /**
   * Creates a session with the history that another one had before the given run. It waits for its first
   * message.
   */
  restore(request: RestoreRequest): Promise<RestoredSession>;
  /** Deletes the histories of the owner's sessions, except the given ones and those that are open. */
  forgetSessions(owner: string, except: ReadonlySet<string>): Promise<void>;
  /** Passes the folder with the histories of the owner's sessions to `discard`. None of them may be open. */
  discardSessions(owner: string, discard: (folder: string) => Promise<void>): Promise<void>;
  /** Returns a function that unsubscribes. */
  subscribe(listener: (event: RuntimeEvent) => void): () => void;
  dispose(): Promise<void>;
}

interface UserMessage {
  readonly prompt: string;
  /** Data URLs. */
  readonly userImages?: readonly string[];
}

interface StartRequest extends AgentSetup, UserMessage {
  /** Sessions with the same owner are stored in one folder, and can be deleted together. */
  readonly owner?: string;
  /** An earlier conversation that the session continues. */
  readonly initialMessages?: readonly HistoryMessage[];
  readonly checkpoint?: string;
}

export interface StartedSession {
  readonly sessionId: string;
  /** Settles as `send` does for later turns. */
  readonly turn: Promise<TurnOutcome>;
}

interface SendRequest extends UserMessage {
  readonly sessionId: string;
  /** "steer" puts the message into the turn that is under way. */
  readonly delivery?: "steer";
  /** Replaces the agent's tools, from the turn that this message begins. */
  readonly tools?: AgentSetup["tools"];
  /** Kept with the run, such as the name of a snapshot of the workspace; `restore` gives it back. */
  readonly checkpoint?: string;
}

/** "missed": the turn had already ended, so the caller still has to deliver the message. */
type SendOutcome = TurnOutcome | "steered" | "missed";

interface RestoreRequest extends AgentSetup {
  readonly sessionId: string;
  /** The runs of a session are counted from 1: its start, then each `send` that began a turn. */
  readonly runCount: number;
}

interface RestoredSession {
  readonly sessionId: string;
  /** The checkpoint given with the run. Restoring the workspace is up to the caller. */
  readonly checkpoint?: string;
}

/** Histories can hold megabytes of pictures, and an application that runs for weeks opens hundreds of sessions. */
const historiesInMemory = 5;

export function createRuntime({ dataFolder, requestToolApproval }: RuntimeOptions): Runtime {
  const files = new SessionFiles(join(dataFolder, "sessions"));
  const sessions = new Map<string, Session>();
  const events = new Emitter<[event: RuntimeEvent]>();
  const publish = (event: RuntimeEvent) => {
    events.emit(event);
  };

  async function open(id: string, agent: AgentSetup, messages: readonly HistoryMessage[]): Promise<Session> {
    const log = new HistoryLog(files.pathOf(id), () => conversation.messages);
    const conversation: Conversation = new Conversation((...changes) => log.append(...changes));
    const session = new Session({
      id,
      agent,
      conversation,
      log,
      requestToolApproval,
      publish: (event) => publish({ type: "agent_event", payload: { sessionId: id, event } }),
    });
    sessions.set(id, session);
    try {
      await conversation.appendAll(repairToolCalls(messages, interruptedCall()));
    } catch (error) {
      sessions.delete(id);
      throw error;
    }
    return session;
  }

  function find(sessionId: string): Session {
    const session = sessions.get(sessionId);
    if (!session) throw new Error(`There is no open session ${sessionId}.`);
    return session;
  }

  /** Counts the session as the latest one in use. */
  function use(sessionId: string): Session {
    const session = find(sessionId);
    sessions.delete(sessionId);
    sessions.set(sessionId, session);
    for (const earlier of [...sessions.values()].slice(0, -historiesInMemory)) earlier.release();
    return session;
  }

  return {
    async start({ prompt, userImages, owner, initialMessages = [], checkpoint, ...agent }) {
      const message = userMessage(prompt, userImages);
      const sessionId = newSessionId(owner);
      await open(sessionId, agent, initialMessages);
      const turn = use(sessionId).run(message, checkpoint);
      // A failure is also emitted as an event, so callers need not await the turn.
      turn.catch(() => {});
      return { sessionId, turn };
    },

    async send({ sessionId, prompt, userImages, delivery, checkpoint, tools }) {
      const message = userMessage(prompt, userImages);
      if (delivery === "steer") return sessions.get(sessionId)?.steer(message) ? "steered" : "missed";
      return use(sessionId).run(message, checkpoint, tools);
    },

    async abort(sessionId, reason = "stopped") {
      await sessions.get(sessionId)?.abort(reason);
    },

    async stop(sessionId) {
      const session = sessions.get(sessionId);
      sessions.delete(sessionId);
      await session?.abort("the session was ended");
    },

    canContinue: async (sessionId) => sessions.get(sessionId)?.messages !== undefined || files.has(sessionId),

    async readLiveMessages(sessionId) {
      const messages = sessions.get(sessionId)?.messages ?? (await files.read(sessionId))?.messages;
      return messages && repairToolCalls(messages, interruptedCall());
    },

    async restore({ sessionId: source, runCount, ...agent }) {
      const earlier = await files.read(source, runCount);
      if (!earlier) throw new Error(`Session ${source} has no run ${runCount}.`);
      const sessionId = newSessionId(ownerOf(source));
      await open(sessionId, agent, earlier.messages);
      return { sessionId, checkpoint: earlier.checkpoint };
    },

    forgetSessions: (owner, except) => files.forget(owner, (id) => !except.has(id) && !sessions.has(id)),

    async discardSessions(owner, discard) {
      const folder = await files.folderOf(owner);
      if (folder) await discard(folder);
    },

    subscribe: events.subscribe,

    async dispose() {
      const atWork = [...sessions].filter(([, session]) => session.isWorking);
      sessions.clear();
      await Promise.all(atWork.map(([, session]) => session.abort("the program was closed")));
      for (const [sessionId] of atWork) publish({ type: "ended", payload: { sessionId } });
      events.clear();
    },
  };
}

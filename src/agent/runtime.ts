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
  /** Deletes what was said in the owner's sessions, but for these and those that are open. */
  forgetSessions(owner: string, except: ReadonlySet<string>): Promise<void>;
  /** Gives the folder with all that was said in the owner's sessions to `discard`. None of them may be open. */
  discardSessions(owner: string, discard: (folder: string) => Promise<void>): Promise<void>;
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
  /** Sessions with the same owner are kept in one folder, and can go together. */
  readonly owner?: string;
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

export function createRuntime({ dataFolder, requestToolApproval }: RuntimeOptions): Runtime {
  const files = new SessionFiles(join(dataFolder, "sessions"));
  const sessions = new Map<string, Session>();
  const events = new Emitter<[event: RuntimeEvent]>();
  const publish = (event: RuntimeEvent) => {
    events.emit(event);
  };

  async function open(id: string, agent: AgentSetup, messages: readonly HistoryMessage[]): Promise<Session> {
    const log = new HistoryLog(files.pathOf(id));
    const conversation = new Conversation((...changes) => log.append(...changes));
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

  return {
    async start({ prompt, userImages, owner, initialMessages = [], checkpoint, ...agent }) {
      const message = userMessage(prompt, userImages);
      const sessionId = newSessionId(owner);
      const session = await open(sessionId, agent, initialMessages);
      const turn = session.run(message, checkpoint);
      // Its failure is an event, too, so nobody has to wait for the turn.
      turn.catch(() => {});
      return { sessionId, turn };
    },

    async send({ sessionId, prompt, userImages, delivery, checkpoint }) {
      const message = userMessage(prompt, userImages);
      if (delivery === "steer") return sessions.get(sessionId)?.steer(message) ? "steered" : "missed";
      return find(sessionId).run(message, checkpoint);
    },

    async abort(sessionId, reason = "stopped") {
      await sessions.get(sessionId)?.abort(reason);
    },

    async stop(sessionId) {
      const session = sessions.get(sessionId);
      sessions.delete(sessionId);
      await session?.abort("the session was ended");
    },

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

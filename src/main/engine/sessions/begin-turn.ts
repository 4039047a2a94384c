/*
 * Hands one message to a thread's agent and returns as soon as the turn is under way. The message
 * either continues the open session or starts a new one that is given the earlier conversation.
 * Both ways build the prompt through the same step, which also returns a callback that marks the
 * message as delivered. That callback runs only after the runtime has been given the request, so a
 * run stopped before then leaves its standing texts and rules unsent, and a later message brings
 * them.
 */
import { isDeepStrictEqual } from "node:util";
import { type HistoryMessage, userMessage } from "../../../agent/history.ts";
import type { TurnOutcome } from "../../../agent/turn.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { keyIsReadable } from "../../core/gateway/read-for-connection.ts";
import { AgentSession } from "../agent-session.ts";
import type { EngineContext } from "../engine-context.ts";
import { digestHistory } from "../history/digest-history.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";
import type { Message } from "../runs/add-message.ts";
import { recordStart } from "../runs/run-snapshots.ts";
import { chooseTools } from "../tools/tool-choice.ts";
import { toolsFor } from "../tools/tools-for-thread.ts";
import { agentSetup } from "./agent-setup.ts";
import { composePrompt } from "./compose-prompt.ts";
import { dropSession } from "./drop-session.ts";
import { forgetFormerSessions } from "./forget-former-sessions.ts";
import { isSameConnection, modelConnection } from "./model-connection.ts";

/** The agent at work on one message. */
export interface StartedTurn {
  /**
   * Wrapped in an object because an async function would wait for a bare promise, and the caller
   * would hear nothing until the turn was over.
   */
  readonly end: Promise<TurnOutcome>;
}

/** In the thread's open session, if that is with the right model; otherwise in a new one. */
export async function beginTurn(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  message: Message,
): Promise<StartedTurn> {
  // Comes before modelConnection, which reads the key without waiting and throws if there is none.
  await keyIsReadable(context.settings);
  const connection = modelConnection(context, thread);
  const { session, state } = thread;
  // Seed messages reach an agent only as the first messages of a new session, so pending ones rule
  // out the open session.
  const knowsAll = !state.seedMessages?.length;
  const isSame = session && knowsAll && isSameConnection(session.connection, connection);
  if (isSame && (await context.runtime.canContinue(session.id))) {
    return goOn(context, thread, run, session, message);
  }
  const next = new AgentSession(connection);
  try {
    return await open(context, thread, run, next, message);
  } catch (error) {
    // Until the thread holds the new session, dropSession can't reach it, so a failure has to
    // close it here.
    await next.close();
    throw error;
  }
}

/** If the mode or the settings now call for other tools, the agent gets them with this message. */
async function goOn(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  session: AgentSession,
  message: Message,
): Promise<StartedTurn> {
  const earlier = session.toolChoice;
  const choice = chooseTools(context, thread, earlier);
  // The standing texts explain these tools.
  if (choice.browserTools !== earlier?.browserTools || choice.computerControl !== earlier.computerControl) {
    // Has to happen before prepare, which adds the introduction to the prompt only while this is
    // false.
    session.isIntroduced = false;
  }
  // The choices are compared by content. If they are equal, no tools are built and the request
  // carries none.
  const [otherTools, { request, recordDelivery }] = await Promise.all([
    isDeepStrictEqual(choice, earlier) ? undefined : toolsFor(context, thread, session, choice),
    prepare(context, thread, run, session, message),
  ]);
  run.signal.throwIfAborted();
  const tools = otherTools && [...session.projectTools, ...otherTools];
  const end = context.runtime.send({ ...request, sessionId: session.id, tools }) as Promise<TurnOutcome>;
  // Stored only once the request is out. After a stop or an error before that, the next turn still
  // compares with the choice that the agent really has.
  session.toolChoice = choice;
  recordDelivery();
  return { end };
}

/** The earlier conversation is carried over. */
async function open(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  session: AgentSession,
  message: Message,
): Promise<StartedTurn> {
  const { runtime, threads } = context;
  const initialMessages = await earlierMessages(context, thread, run);
  // Asked before dropSession clears thread.session: a switch of model with a session still open
  // gives no notice, while a thread with a past but no open session does.
  if (initialMessages.length > 0 && !thread.session && !message.isForOtherAgent) {
    thread.addNotice(translate("core.engine.notices.resumed"), "info", run.itemId);
  }
  await dropSession(context, thread);
  const [agent, { request, recordDelivery }] = await Promise.all([
    agentSetup(context, thread, session),
    prepare(context, thread, run, session, message),
  ]);
  run.signal.throwIfAborted();
  const { sessionId, turn } = await runtime.start({
    ...agent,
    ...request,
    owner: thread.id,
    initialMessages,
  });
  // The thread doesn't refer to the new session yet, so dropSession wouldn't find it. It is
  // stopped by its id, and forgetFormerSessions treats it as no longer needed.
  if (run.isOver) {
    // Stopped or deleted meanwhile: nobody would see what this session does.
    await runtime.stop(sessionId);
    await forgetFormerSessions(context, thread);
  }
  run.signal.throwIfAborted();

  // The id comes before recordDelivery, whose checkpoint contains it. The seeds are cleared
  // because initialMessages carried them; left in place, they would force a new session for the
  // next message too.
  session.id = sessionId;
  thread.session = session;
  threads.bindSession(sessionId, thread);
  thread.change({ sessionId, seedMessages: undefined });
  recordDelivery();
  // The turn doesn't wait for this. The state already names the new session, so that one is kept,
  // and a former one stays only if a checkpoint refers to it.
  void run.firstRequest.then(() => forgetFormerSessions(context, thread));
  return { end: turn };
}

/** The history of the thread's last session, plus any seed messages. */
async function earlierMessages(
  { runtime }: EngineContext,
  { state }: LiveThread,
  run: Run,
): Promise<readonly HistoryMessage[]> {
  const { sessionId, seedMessages = [], items } = state;
  const said = sessionId ? await runtime.readLiveMessages(sessionId) : undefined;
  const seeds = seedMessages.map(({ role, content, images }) =>
    images ? userMessage(content, images) : { role, content },
  );
  // An empty history that was read still counts as found. The items serve only if there is neither
  // a history nor a seed, and they end before this run's own message, which the prompt brings: of
  // u1, a1, u2 with u2 running, u1 and a1 remain.
  if (said || seeds.length > 0) return [...(said ?? []), ...seeds];
  // The session's file is gone, so the history is rebuilt from the thread's items.
  return digestHistory(
    items.slice(
      0,
      items.findIndex(({ id }) => id === run.itemId),
    ),
  );
}

/** The prompt, for both kinds of turn. */
async function prepare(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  session: AgentSession,
  message: Message,
) {
  const { cwd, remote } = thread.summary;
  recordStart(context, thread, run, { afterRequest: true });
  const [prompt, isRepository] = await Promise.all([
    composePrompt(context, thread, session, message),
    remote ? false : context.project.isWorkTree(cwd),
  ]);
  run.signal.throwIfAborted();
  if (prompt.rules.length > 0) thread.changeItem("user", run.itemId, { appliedRules: prompt.rules });
  return {
    request: { prompt: prompt.text, userImages: message.images },
    // The count goes up before the checkpoint is made, so the checkpoint includes this turn.
    // Threads on a server and folders outside a repository get none.
    recordDelivery() {
      prompt.recordDelivery();
      run.undelivered = undefined;
      session.runCount++;
      if (!isRepository) return;
      const checkpointOfRun = { sessionId: session.id, runCount: session.runCount };
      thread.changeItem("user", run.itemId, { checkpoint: checkpointOfRun });
    },
  };
}

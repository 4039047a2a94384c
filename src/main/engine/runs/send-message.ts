import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { hasLostFolder } from "../../../shared/threads/has-lost-folder.ts";
import type { SendMessageRequest } from "../../../shared/threads/requests.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { carriedMessages } from "../local-agents/turns/carry-over.ts";
import { drainQueue } from "../queue/drain-queue.ts";
import { pauseQueue } from "../queue/pause-queue.ts";
import { queueMessage } from "../queue/queue-message.ts";
import { latestVersion } from "../queue/queued-messages.ts";
import { Run } from "../run.ts";
import { addMessage } from "./add-message.ts";
import { assertFolderExists } from "./assert-folder-exists.ts";
import { assertMayContinue } from "./assert-may-continue.ts";
import { giveToAgent } from "./give-to-agent.ts";
import type { MessageOrigin } from "./message-origin.ts";
import { steerRun } from "./steer-run.ts";

/** Resolves when the message is in the thread or in its queue. Later failures appear in the thread. */
export async function sendMessage(
  context: EngineContext,
  request: SendMessageRequest,
  origin: MessageOrigin = {},
): Promise<void> {
  const thread = await context.threads.load(request.threadId, request.mode);
  if (hasLostFolder(thread.summary)) throw new Error(translate("core.engine.errors.worktreeRemoved"));
  if (request.delivery === "queue") {
    queueMessage(thread, request);
    // The run that it should wait for may have ended before the window knew.
    if (thread.state.ending === "done") drainQueue(context, thread);
    else if (thread.state.ending && !thread.run) pauseQueue(thread);
    return;
  }

  const { run } = thread;
  if (run && !origin.checkRound) {
    if (request.delivery === "steer") return steerRun(context, thread, request, origin.queueId);
    // Two simultaneous messages start only one run, and a message that arrives as a run ends starts the next.
    const takesNothing = run.itemId === undefined || run.isCompleting;
    if (takesNothing) return queueMessage(thread, request, origin.queueId);
    // A local agent can't be steered, so that the message is queued with a notice.
    if (isLocalAgent(thread.summary.modelId)) return steerRun(context, thread, request, origin.queueId);
    throw new Error(translate("core.engine.errors.agentRunning"));
  }
  await beginRun(context, thread, request, origin);
}

/** From here on the thread counts as busy, although the run may still be refused. */
async function beginRun(
  context: EngineContext,
  thread: LiveThread,
  request: SendMessageRequest,
  origin: MessageOrigin,
): Promise<void> {
  const checkedRun = thread.run;
  const run = new Run(origin.checkRound);
  // The checks of a run belong to it until they begin another one, so until then Stop ends the first.
  if (!checkedRun) thread.run = run;
  try {
    await assertFolderExists(thread.summary.cwd, thread.summary);
    await assertMayContinue(context, thread, request);
    const attachments = await context.attachments.ingest(thread, request.paths ?? []);
    await leaveLocalAgent(context, thread, request.modelId);
    // The person may have stopped or deleted the task meanwhile. A queued message stays in its queue.
    if (run.isOver || checkedRun?.isOver) {
      if (origin.queueId !== undefined) return;
      throw new Error(translate("core.engine.stoppedNote"));
    }
    const latest = latestVersion(thread.state.queue ?? [], request, origin.queueId);
    if (!latest) {
      // The next message in the queue takes its turn.
      run.end();
      thread.run = undefined;
      drainQueue(context, thread);
      return;
    }
    thread.run = run;
    const message = addMessage(thread, run, { ...latest, attachments }, origin.queueId);
    checkedRun?.end();
    void giveToAgent(context, thread, run, message);
  } catch (error) {
    if (run.end() && thread.run === run) {
      thread.run = undefined;
      // Messages that were queued meanwhile would wait for a run that never begins.
      pauseQueue(thread);
    }
    throw error;
  }
}

/** The next agent gets the conversation as text, because it can't read the other one's session. */
async function leaveLocalAgent(
  { localAgents }: EngineContext,
  thread: LiveThread,
  nextModelId = thread.summary.modelId,
): Promise<void> {
  if (!isLocalAgent(thread.summary.modelId) || isLocalAgent(nextModelId)) return;
  thread.change({ seedMessages: carriedMessages(thread.state.items), sessionId: undefined });
  await localAgents.close(thread);
}

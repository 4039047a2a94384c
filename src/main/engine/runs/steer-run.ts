import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SendMessageRequest } from "../../../shared/threads/requests.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { drainQueue } from "../queue/drain-queue.ts";
import { pauseQueue } from "../queue/pause-queue.ts";
import { queueMessage } from "../queue/queue-message.ts";
import { latestVersion, withoutMessage } from "../queue/queued-messages.ts";
import { composePrompt } from "../sessions/compose-prompt.ts";
import { userItem } from "./add-message.ts";
import { assertMayContinue } from "./assert-may-continue.ts";

/** Passes a message to the running agent. If that is not possible, the message is queued to be sent next. */
export async function steerRun(
  context: EngineContext,
  thread: LiveThread,
  request: SendMessageRequest,
  queueId?: string,
): Promise<void> {
  const { run, session } = thread;
  if (run && session && !run.isCompleting && !isLocalAgent(thread.summary.modelId)) {
    await assertMayContinue(context, thread, request);
    const attachments = await context.attachments.ingest(thread, request.paths ?? []);
    const findLatest = () => latestVersion(thread.state.queue ?? [], request, queueId);
    const latest = findLatest();
    if (!latest) return;
    thread.mode = request.mode;
    thread.change({ summary: { lastMode: request.mode } });
    const message = { ...latest, attachments };
    const { text: prompt, rules, recordDelivery } = await composePrompt(context, thread, session, message);
    // The person may have removed it from the queue only now.
    if (!findLatest()) return;
    const steering = {
      sessionId: session.id,
      prompt,
      userImages: request.images,
      delivery: "steer",
    } as const;
    if (!run.isOver && (await context.runtime.send(steering)) === "steered") {
      recordDelivery();
      const appliedRules = rules.length > 0 ? rules : undefined;
      thread.change({ queue: withoutMessage(thread.state.queue ?? [], queueId) });
      thread.add({ ...userItem(message), steered: true, appliedRules });
      return;
    }
  }
  queueMessage(thread, request, queueId);
  thread.addNotice(translate("core.fixes.steerQueued"));
  // The run, or the work on the thread itself, may have ended before this message was in the queue.
  if (run?.ending === "done" || run?.occupation) drainQueue(context, thread);
  else if (run?.isOver) pauseQueue(thread);
}

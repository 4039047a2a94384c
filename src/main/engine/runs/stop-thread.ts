import { translate } from "../../../shared/texts/translate.ts";
import type { NoticeItem } from "../../../shared/threads/thread-items.ts";
import type { EngineContext } from "../engine-context.ts";
import { pauseQueue } from "../queue/pause-queue.ts";
import { endRun } from "./end-run.ts";

/**
 * Ends what a thread does, whatever that is. Resolves when nothing of it goes on any more. An empty note leaves
 * the thread without a word about it.
 */
export async function stopThread(
  context: EngineContext,
  threadId: string,
  note = translate("core.engine.stoppedNote"),
): Promise<void> {
  const { approvals, localAgents, runtime, threads } = context;
  const thread = threads.find(threadId);
  if (!thread) return;
  pauseQueue(thread);
  const { run, session } = thread;
  if (run?.occupation) {
    // Half a change would be worse than a late end.
    run.end();
    await run.occupation;
    return;
  }
  // The agent first: it must not read the refusals and go on.
  const agentStops = Promise.all([
    session && runtime.abort(session.id, "Kullanıcı durdurdu").then(() => session.settled()),
    run && localAgents.cancel(thread),
  ]);
  approvals.declineApprovals(threadId);
  if (run) endRun(context, thread, run, "stopped", { note, agentStops });
  await agentStops;
}

/** Stops every running thread, each with this note. */
export async function stopRunning(context: EngineContext, note: string): Promise<void> {
  const running = [...context.threads.live].filter((thread) => thread.run);
  await Promise.all(running.map((thread) => stopThread(context, thread.id, note)));
}

/** Tells all running threads something that concerns them. */
export function broadcastNotice(
  { threads }: EngineContext,
  text: string,
  tone: NoticeItem["tone"] = "warn",
): void {
  for (const thread of threads.live) if (thread.run) thread.addNotice(text, tone);
}

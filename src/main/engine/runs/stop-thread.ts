import { translate } from "../../../shared/texts/translate.ts";
import type { NoticeItem } from "../../../shared/threads/thread-items.ts";
import type { EngineContext } from "../engine-context.ts";
import { pauseQueue } from "../queue/pause-queue.ts";
import { endRun } from "./end-run.ts";

/** Stops whatever a thread is doing, and resolves when it has ended. An empty note adds no notice. */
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
    // The change is allowed to finish: half of it would be worse than a late stop.
    run.end();
    await run.occupation;
    return;
  }
  // The agent is stopped first, so that it can't read the declined approvals and continue.
  const agentStops = Promise.all([
    session && runtime.abort(session.id, "Kullanıcı durdurdu").then(() => session.settled()),
    run && localAgents.cancel(thread),
  ]);
  if (run) endRun(context, thread, run, "stopped", { note, agentStops });
  approvals.declineApprovals(threadId);
  await agentStops;
}

/** Stops every running thread, each with this note. */
export async function stopRunning(context: EngineContext, note: string): Promise<void> {
  const running = [...context.threads.live].filter((thread) => thread.run);
  await Promise.all(running.map((thread) => stopThread(context, thread.id, note)));
}

/** Adds a notice to all running threads. */
export function broadcastNotice(
  { threads }: EngineContext,
  text: string,
  tone: NoticeItem["tone"] = "warn",
): void {
  for (const thread of threads.live) if (thread.run) thread.addNotice(text, tone);
}

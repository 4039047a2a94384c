import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/** Deletes a thread's sessions that nothing in it refers to any more. */
export async function forgetFormerSessions(
  { runtime, threads }: EngineContext,
  thread: LiveThread,
): Promise<void> {
  const { sessionId, items } = thread.state;
  const checkpoints = items.flatMap((item) => (item.kind === "user" && item.checkpoint) || []);
  const needed = new Set(checkpoints.map((checkpoint) => checkpoint.sessionId));
  if (sessionId) needed.add(sessionId);
  try {
    // The record on disk may still refer to one of them, so it is saved first, unless the thread was deleted.
    if (threads.find(thread.id) === thread) await threads.saveNow(thread);
    await runtime.forgetSessions(thread.id, needed);
  } catch (error) {
    console.error(`Former sessions of ${thread.id} could not be deleted`, error);
  }
}

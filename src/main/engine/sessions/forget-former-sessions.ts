import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/** Deletes the sessions of a thread to which nothing in it leads back any more. */
export async function forgetFormerSessions(
  { runtime, threads }: EngineContext,
  thread: LiveThread,
): Promise<void> {
  const { sessionId, items } = thread.state;
  const checkpoints = items.flatMap((item) => (item.kind === "user" && item.checkpoint) || []);
  const needed = new Set(checkpoints.map((checkpoint) => checkpoint.sessionId));
  if (sessionId) needed.add(sessionId);
  try {
    // The record on the disk may still name one that it doesn't need from now on. That of a deleted thread is gone.
    if (threads.find(thread.id) === thread) await threads.saveNow(thread);
    await runtime.forgetSessions(thread.id, needed);
  } catch (error) {
    console.error(`Former sessions of ${thread.id} could not be deleted`, error);
  }
}

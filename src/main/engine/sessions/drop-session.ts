import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/**
 * Ends the thread's open session, with the runtime or with a local agent. Call it before changing what the
 * agent knows or where it works: an open session would continue unchanged.
 */
export async function dropSession(
  { runtime, threads, localAgents }: EngineContext,
  thread: LiveThread,
): Promise<void> {
  const { session } = thread;
  thread.session = undefined;
  threads.releaseSession(thread);
  await Promise.all([session?.close(), session && runtime.stop(session.id), localAgents.close(thread)]);
}

import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/**
 * Ends the thread's open session, be it with the runtime or with a local agent. Whoever changes what the agent
 * knows or where it works calls this first: an open session would go on as before.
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

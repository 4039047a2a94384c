import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { drainQueue } from "../queue/drain-queue.ts";
import { Run } from "../run.ts";

/**
 * Locks a thread for work on its history, files or folder. Nothing else starts in it meanwhile, and messages
 * wait in its queue. Rejects with the given text if the thread is busy. The signal is aborted when the person
 * stops the thread.
 */
export async function occupyThread<T>(
  context: EngineContext,
  thread: LiveThread,
  busyText: string,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  if (thread.run) throw new Error(busyText);
  const run = new Run();
  thread.run = run;
  const result = (async () => {
    // The previous run's snapshot may still be pending.
    await thread.recording;
    return work(run.signal);
  })();
  run.occupation = result.catch(() => {});
  try {
    return await result;
  } finally {
    run.end();
    thread.run = undefined;
    drainQueue(context, thread);
  }
}

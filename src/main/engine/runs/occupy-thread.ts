import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { drainQueue } from "../queue/drain-queue.ts";
import { Run } from "../run.ts";

/**
 * For work on a thread as a whole: its history, its files or its folder. Nothing else begins in it meanwhile,
 * and messages wait in its queue. Rejects with the given text when something goes on in it already. The signal
 * says that the person wants the thread to stop.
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
    // The last run may still be written down.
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

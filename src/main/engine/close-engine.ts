import { setTimeout as wait } from "node:timers/promises";
import { translate } from "../../shared/texts/translate.ts";
import type { EngineContext } from "./engine-context.ts";
import { stopThread } from "./runs/stop-thread.ts";
import { dropSession } from "./sessions/drop-session.ts";

/**
 * How long quitting waits for the snapshot of a large folder. Without that snapshot the run can't be undone
 * later.
 */
const longestRecordingMs = 5_000;
/** The snapshots of several runs share the machine. */
const furtherRunMs = 1_000;

/** Ends all runs, and resolves when everything is on the disk. */
export async function closeEngine(context: EngineContext): Promise<void> {
  const { runtime, threads } = context;
  const live = [...threads.live];
  const furtherRuns = Math.max(0, threads.running().length - 1);
  const note = translate("core.engine.notices.appClosed");
  await Promise.all(live.map((thread) => stopThread(context, thread.id, note)));
  // Threads are saved first, so that they don't depend on slow project folders.
  await threads.flush();
  const recordings = Promise.all(live.map((thread) => thread.recording));
  await Promise.race([
    recordings,
    wait(longestRecordingMs + furtherRuns * furtherRunMs, undefined, { ref: false }),
  ]);
  await Promise.all(live.map((thread) => dropSession(context, thread)));
  await threads.flush();
  await runtime.dispose();
  if (threads.hasUnsaved) throw new Error(translate("core.engine.errors.notSavedAtQuit"));
}

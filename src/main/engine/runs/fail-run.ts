import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { pauseQueue } from "../queue/pause-queue.ts";
import type { Run } from "../run.ts";
import { endRun } from "./end-run.ts";

/** Reports a failure to the person, in the thread and as a notification. */
export function recordFailure(context: EngineContext, thread: LiveThread, error: unknown): void {
  thread.addNotice(errorMessage(error), "error");
  announceFailure(context, thread);
}

/** For a failure that is already shown in the thread. */
export function announceFailure(context: EngineContext, thread: LiveThread): void {
  pauseQueue(thread);
  context.notify({
    kind: "failed",
    threadId: thread.id,
    title: translate("core.engine.notify.failedTitle"),
    body: thread.summary.title,
  });
}

/** Ends a run because of an error. Does nothing if the run is already over. */
export function failRun(context: EngineContext, thread: LiveThread, run: Run, error: unknown): void {
  if (run.isOver) return;
  recordFailure(context, thread, error);
  const note = isModelUnavailable(error)
    ? translate("core.engine.notices.modelUnavailableStopped")
    : undefined;
  endRun(context, thread, run, "error", { note });
}

/** Whether switching to another model would help. */
const isModelUnavailable = (error: unknown): boolean =>
  /model_temporarily_unavailable|model_not_available|model is temporarily unavailable|model is turned off/i.test(
    String(error),
  );

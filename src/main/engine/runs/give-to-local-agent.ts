/*
 * Takes a local agent through one whole turn and turns the result into the end of the run. What
 * belongs to a runtime session is cleared before the turn. Afterwards a stopped turn pauses the
 * queue, a finished one goes through completeRun, and a failed one is announced and ended as an
 * error.
 */
import { randomUUID } from "node:crypto";
import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { pauseQueue } from "../queue/pause-queue.ts";
import type { Run } from "../run.ts";
import { dropSession } from "../sessions/drop-session.ts";
import type { Message } from "./add-message.ts";
import { completeRun } from "./complete-run.ts";
import { endRun } from "./end-run.ts";
import { announceFailure, failRun } from "./fail-run.ts";
import { recordStart } from "./run-snapshots.ts";

/** Has a local agent work on a message that is already in the thread, and ends the run after its turn. */
export async function giveToLocalAgent(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  message: Message,
): Promise<void> {
  try {
    // This only begins the snapshot. The recording of changes at the end of the run waits for it
    // through thread.recording.
    recordStart(context, thread, run);
    // The runtime's session would miss this turn.
    if (thread.session) await dropSession(context, thread);
    thread.change({ sessionId: undefined, contextTokens: undefined });
    const text = message.prompt + (message.attachments?.text ?? "");
    const end = await context.localAgents.takeTurn(thread, run, { text, images: message.images ?? [] });
    // Whoever ended the run during the turn has settled it, and the thread may already hold
    // another run, so the result is dropped.
    if (run.isOver) return;
    if (end.kind === "stopped") {
      pauseQueue(thread);
      endRun(context, thread, run, "stopped", { note: translate("core.engine.stoppedNote") });
      return;
    }
    const add = (text: string, tone: "warn" | "error") =>
      thread.add({ kind: "notice", id: randomUUID(), text, tone, fromLocalAgent: true });
    if (end.kind === "failed") add(end.error, "error");
    for (const warning of end.warnings) add(warning, "warn");
    // The await keeps a rejection inside this try, so that failRun gets it. The caller does not
    // wait for this function.
    if (end.kind === "done") return await completeRun(context, thread, run);
    // The error is already a notice by now, and failRun would add it a second time.
    announceFailure(context, thread);
    endRun(context, thread, run, "error");
  } catch (error) {
    failRun(context, thread, run, error);
  }
}

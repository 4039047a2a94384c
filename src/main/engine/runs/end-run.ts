import { endRunStats } from "../../../shared/threads/run-statistics.ts";
import type { RunEnding } from "../../../shared/threads/thread.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";
import { closeRun } from "../threads/close-run.ts";
import { runOutcomeOf } from "./run-outcome.ts";
import { recordChanges } from "./run-snapshots.ts";

export interface EndOptions {
  /** For the person. */
  readonly note?: string;
  /** Until this settles, the agent may still change files. */
  readonly agentStops?: Promise<unknown>;
}

/**
 * Ends a run that was stopped or failed. Only the first call for a run has an effect. The queue is paused
 * until the person resumes it.
 */
export function endRun(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  ending: Exclude<RunEnding, "done">,
  { note, agentStops }: EndOptions = {},
): void {
  if (!run.end()) return;
  if (thread.run === run) thread.run = undefined;
  // Nothing visible had begun yet.
  if (run.itemId === undefined) return;

  if (note) thread.addNotice(note);
  // If the agent had given its final answer, the run was reported then.
  if (run.undelivered) {
    // The next message may well be "go on".
    thread.change({ seedMessages: [...(thread.state.seedMessages ?? []), run.undelivered] });
  }
  const hadLastWord = run.ending !== undefined;
  if (!hadLastWord) reportEnd(context, thread, run, ending);
  thread.change({ running: false, ending });
  if (!hadLastWord) void recordChanges(context, thread, run, agentStops);
}

/** Called when the agent has stopped: closes streaming items, and settles the run's time and cost. */
export function reportEnd(context: EngineContext, thread: LiveThread, run: Run, ending: RunEnding): void {
  run.ending = ending;
  const now = Date.now();
  const { state } = thread;
  const outcome = runOutcomeOf(state, ending);
  thread.change({
    ...closeRun(state, run.itemId, now),
    summary: { stats: endRunStats(state, now) },
  });
  context.computer.runEnded(thread);
  context.onRunEnd(outcome);
}

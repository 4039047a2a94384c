/*
 * Prepares the bench that runs computer tasks through the engine, without loading its code yet.
 * The hooks give it a narrow set of engine functions, and the returned function creates the bench
 * at its first call and gives the same one afterwards.
 */
import { lazy } from "../../shared/lazy.ts";
import type { BenchHooks } from "../computer/bench/run-bench.ts";
import type { Engine } from "../engine/engine.ts";
import type { Computer } from "./computer.ts";
import type { Core } from "./core.ts";
import type { QuitSteps } from "./quit-steps.ts";

/** Returns the function that loads the bench when it is first wanted. */
export function prepareComputerBench(
  { desktop, settings }: Core,
  { quitApps }: Computer,
  engine: Engine,
  quit: QuitSteps,
) {
  const hooks: BenchHooks = {
    async startThread(request) {
      const threadId = await engine.startThread(request);
      // The id exists only once the engine has started the thread, so the thread is marked as a
      // bench thread after that.
      engine.benchThreads.add(threadId);
      return threadId;
    },
    renameThread: (threadId, title) => engine.updateThreads([threadId], { title }),
    getThread: engine.getThread,
    stopThread: engine.stopThread,
    declineApprovals(threadId) {
      // Taken before declining, since the declined requests may be gone from the list afterwards.
      const waiting = engine.approvals.list().filter((request) => request.threadId === threadId);
      engine.approvals.declineApprovals(threadId);
      return waiting.length;
    },
    review: engine.review,
    quitApps,
  };
  const bench = lazy(async () => {
    const { ComputerBench } = await import("../computer/bench/computer-bench.ts");
    return new ComputerBench({ ...desktop.facts.folders, hooks, prefs: settings.prefs });
  });
  // Peeking doesn't load anything, so quitting stops a bench that exists and doesn't create one
  // just to stop it.
  quit.add("inputs", async () => (await bench.peek())?.stop());
  return bench.get;
}

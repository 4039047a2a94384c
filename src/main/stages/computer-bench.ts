import type { ComputerBench } from "../computer/bench/computer-bench.ts";
import type { BenchHooks } from "../computer/bench/run-bench.ts";
import type { Engine } from "../engine/engine.ts";
import type { Core } from "./core.ts";
import type { QuitSteps } from "./quit-steps.ts";

/** Returns the function that loads the bench when it is first wanted. */
export function prepareComputerBench({ desktop, settings }: Core, engine: Engine, quit: QuitSteps) {
  const hooks: BenchHooks = {
    async startThread(request) {
      const threadId = await engine.startThread(request);
      engine.benchThreads.add(threadId);
      return threadId;
    },
    renameThread: (threadId, title) => engine.updateThreads([threadId], { title }),
    getThread: engine.getThread,
    stopThread: engine.stopThread,
    declineApprovals(threadId) {
      const waiting = engine.approvals.list().filter((request) => request.threadId === threadId);
      engine.approvals.declineApprovals(threadId);
      return waiting.length;
    },
    review: engine.review,
  };
  let loading: Promise<ComputerBench> | undefined;
  quit.add("inputs", async () => (await loading)?.stop());
  return () => {
    loading ??= import("../computer/bench/computer-bench.ts").then(
      ({ ComputerBench }) => new ComputerBench({ ...desktop.facts.folders, hooks, prefs: settings.prefs }),
    );
    return loading;
  };
}

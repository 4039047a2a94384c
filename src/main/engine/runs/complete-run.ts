import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { RunEnding } from "../../../shared/threads/thread.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { planFromAnswer } from "../plans/plan-from-answer.ts";
import { drainQueue } from "../queue/drain-queue.ts";
import type { Run } from "../run.ts";
import { reportEnd } from "./end-run.ts";
import { recordFailure } from "./fail-run.ts";
import { recordChanges } from "./run-snapshots.ts";

/** The end-of-run work after the agent's final answer. The thread counts as running until it is done. */
export async function completeRun(context: EngineContext, thread: LiveThread, run: Run): Promise<void> {
  reportEnd(context, thread, run, "done");
  let ending: RunEnding = "done";
  try {
    if (await isContinued(context, thread, run)) return;
  } catch (error) {
    // Once the person has stopped the task, nothing more can fail.
    if (!run.isOver) {
      recordFailure(context, thread, error);
      ending = "error";
    }
  }
  if (run.end()) {
    thread.run = undefined;
    thread.change({ running: false, ending });
    void context.threads.pushList();
  }
  // A deleted thread sends no notification.
  if (context.threads.find(thread.id) !== thread) return;
  context.notify({
    kind: "done",
    threadId: thread.id,
    title: translate("core.engine.notify.doneTitle"),
    body: thread.summary.title,
  });
  drainQueue(context, thread);
}

/** Whether the checks have begun another run, which now holds the thread. */
async function isContinued(context: EngineContext, thread: LiveThread, run: Run): Promise<boolean> {
  const changes = await recordChanges(context, thread, run);
  if (isLocalAgent(thread.summary.modelId)) return false;
  if (thread.mode === "plan" && thread.state.plan.length === 0) takePlan(thread, run);
  const checkRound = run.isOver ? undefined : await context.hooks.checkRun(thread, run, changes);
  if (!checkRound || run.isOver) return false;
  await context.send({ threadId: thread.id, prompt: checkRound.prompt, mode: thread.mode }, { checkRound });
  return true;
}

/** An answer that lists steps is a plan, also when the agent did not say so. */
function takePlan(thread: LiveThread, run: Run): void {
  const { items } = thread.state;
  const since = items.slice(items.findLastIndex(({ id }) => id === run.itemId) + 1);
  const answer = since.findLast((item) => item.kind === "assistant" && item.text.trim() !== "");
  const plan = answer?.kind === "assistant" ? planFromAnswer(answer.text) : [];
  if (plan.length > 0) thread.change({ plan });
}

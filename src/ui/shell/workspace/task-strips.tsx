/*
 * Feeds the strips and the connection banner of one task from the active thread in the workbench
 * state. What a person does in the strips goes back through the conversation object with the
 * strip's own threadId, and the banner reports its outcome as a toast. The plan shows only in plan
 * mode and the banner only for a lost remote; the other two are rendered in any case and get an
 * empty list when the thread has none.
 */
import { getPreferences } from "../../base/state/preferences.ts";
import { PlanCard } from "../../conversation/strips/plan-card.tsx";
import { modeAfterPlan, planExecutionPrompt } from "../../conversation/strips/plan-execution.ts";
import { QueuedMessagesBar } from "../../conversation/strips/queued-messages-bar.tsx";
import { RemoteLostBanner } from "../../conversation/strips/remote-lost-banner.tsx";
import { SubagentPanel } from "../../conversation/strips/subagent-panel.tsx";
import { activeThread, shownMode } from "../workbench/derived.ts";
import type { WorkbenchState } from "../workbench/state.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";

/*
 * The strips above a task's composer. Each is remounted for another task, so that an edit begun for one can't
 * end up in the other.
 */

interface StripProps {
  readonly threadId: string;
}

/**
 * One shared array, so a missing list is the same object on every render rather than a new one
 * each time.
 */
const nothing: readonly never[] = [];
const isRunning = (state: WorkbenchState) => activeThread(state)?.running === true;

export function TaskSubagents({ threadId }: StripProps) {
  const { conversation } = useWorkbench();
  const subagents = useWorkbenchState((state) => activeThread(state)?.subagents) ?? nothing;
  return (
    <SubagentPanel subagents={subagents} onStop={(id) => void conversation.stopSubagent(threadId, id)} />
  );
}

export function TaskPlan({ threadId }: StripProps) {
  const { store, conversation } = useWorkbench();
  const steps = useWorkbenchState((state) => activeThread(state)?.plan) ?? nothing;
  const running = useWorkbenchState(isRunning);
  const isPlanning = useWorkbenchState((state) => shownMode(state) === "plan");
  // Stands after the hooks, which have to run on every render, whatever the mode.
  if (!isPlanning) return null;
  return (
    <PlanCard
      steps={steps}
      running={running}
      onUpdateSteps={(edited) => conversation.updatePlan(threadId, edited)}
      onExecutePlan={(planned) => {
        // Both modes are read when the plan is carried out, not when the card was drawn, so a
        // change made in between counts.
        const mode = modeAfterPlan(store.get().mode, getPreferences().mode);
        return conversation.executePlan(threadId, planExecutionPrompt(planned), mode);
      }}
    />
  );
}

export function TaskQueue({ threadId }: StripProps) {
  const { conversation } = useWorkbench();
  const queue = useWorkbenchState((state) => activeThread(state)?.queue) ?? nothing;
  const paused = useWorkbenchState((state) => activeThread(state)?.queuePaused === true);
  const running = useWorkbenchState(isRunning);
  const operations = conversation.queueOf(threadId);
  return (
    <QueuedMessagesBar
      queue={queue}
      running={running}
      paused={paused}
      onEdit={operations.edit}
      onUpdate={operations.update}
      onRemove={operations.remove}
      onSendNow={operations.sendNow}
      onMove={operations.move}
      onClear={operations.clear}
      onRestore={operations.restore}
      onResume={operations.resume}
    />
  );
}

export function TaskConnection({ threadId }: StripProps) {
  const { toast } = useWorkbench();
  const remote = useWorkbenchState((state) => activeThread(state)?.summary.remote);
  // Undefined before the settings are there, or when no listed connection has this id; the banner
  // then gets an empty name.
  const server = useWorkbenchState(({ settings }) =>
    settings?.sshConnections.find(({ id }) => id === remote?.connectionId),
  );
  // Covers tasks without a remote as well as remote ones that aren't lost.
  if (!remote?.lostAt) return null;
  return (
    <RemoteLostBanner
      threadId={threadId}
      serverName={server?.name ?? ""}
      onDone={(ok, text) => toast(ok ? "ok" : "error", text)}
    />
  );
}

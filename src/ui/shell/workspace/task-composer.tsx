/*
 * Connects the message box to the shown task: it merges the task's own model, effort and budget
 * with the overrides kept for it, and passes changes, submissions and stops on to the conversation
 * object. The overrides are looked up by threadId, while the running flag and the task's own
 * values come from the active thread. The two agree only as long as threadId names the active
 * thread.
 */
import type { Ref } from "react";
import { hasLostFolder } from "../../../shared/threads/has-lost-folder.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import { Composer, type ComposerHandle } from "../../conversation/composer/composer.tsx";
import { threadDraftKey } from "../workbench/context.ts";
import { activeThread, shownMode, workingFolder } from "../workbench/derived.ts";
import type { WorkbenchState } from "../workbench/state.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";

const activeSummary = (state: WorkbenchState) => activeThread(state)?.summary;

/** The message box below a task's conversation. */
export function TaskComposer({
  threadId,
  ref,
}: {
  readonly threadId: string;
  readonly ref?: Ref<ComposerHandle>;
}) {
  const { t } = useLocale();
  const { conversation } = useWorkbench();
  const models = useWorkbenchState((state) => state.models);
  const mode = useWorkbenchState(shownMode);
  const windowEffort = useWorkbenchState((state) => state.effort);
  const running = useWorkbenchState((state) => activeThread(state)?.running === true);
  const root = useWorkbenchState(workingFolder);
  const taskModel = useWorkbenchState((state) => activeSummary(state)?.modelId);
  const taskEffort = useWorkbenchState((state) => activeSummary(state)?.effort);
  const taskBudget = useWorkbenchState((state) => activeSummary(state)?.budgetUsd);
  // False while the thread isn't loaded, so the box is not locked before its summary is known.
  const isRemoved = useWorkbenchState((state) => {
    const summary = activeSummary(state);
    return summary !== undefined && hasLostFolder(summary);
  });
  const chosenModel = useWorkbenchState((state) => state.modelOverrides.get(threadId));
  const chosenEffort = useWorkbenchState((state) => state.effortOverrides.get(threadId));
  // Undefined means nothing was chosen, and null is a choice of its own that has to win. With a
  // task budget of 5, a chosen null gives null, where a plain ?? would bring back the 5.
  const chosenBudget = useWorkbenchState((state) => state.budgetOverrides.get(threadId));
  // A draft requested for another target stays out of this box.
  const draft = useWorkbenchState(({ draftRequest }) =>
    draftRequest?.target === threadId ? draftRequest : undefined,
  );
  const enterWhileRunning = usePreference("enterWhileRunning");

  // A lost folder comes first, as the box is disabled then whether or not the task runs.
  const placeholder = () => {
    if (isRemoved) return t("wb.app.worktreeRemovedPlaceholder");
    if (!running) return t("wb.app.followUpPlaceholder");
    return t(
      enterWhileRunning === "steer"
        ? "wb.app.runningComposerPlaceholderSteer"
        : "wb.app.runningComposerPlaceholder",
    );
  };
  // The model hint takes precedence over the effort hint. A task without an effort counts as
  // "auto", so choosing "auto" there gives no hint, but choosing another level does.
  const hint = () => {
    if (chosenModel && chosenModel !== taskModel) return t("wb.app.modelChangedHint");
    const isOther = chosenEffort && chosenEffort !== (taskEffort ?? "auto");
    return isOther ? t("wb.app.effortChangedHint") : undefined;
  };

  return (
    <Composer
      ref={ref}
      draftKey={threadDraftKey(threadId)}
      models={models}
      modelId={chosenModel ?? taskModel}
      onModelChange={(id) => conversation.chooseModel(threadId, id)}
      mode={mode}
      onModeChange={conversation.changeMode}
      effort={chosenEffort ?? taskEffort ?? windowEffort}
      onEffortChange={(effort) => conversation.chooseEffort(threadId, effort)}
      budget={chosenBudget === undefined ? (taskBudget ?? null) : chosenBudget}
      onBudgetChange={(budget) => conversation.chooseBudget(threadId, budget)}
      running={running}
      disabled={isRemoved}
      placeholder={placeholder()}
      root={root}
      onSubmit={conversation.sendToThread}
      onStop={conversation.stop}
      draft={draft}
      modelHint={hint()}
    />
  );
}

import { useMemo } from "react";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { RaceView } from "../../conversation/race/race-view.tsx";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";

/** The task list has the latest first, and there the cards would change places all the time. */
const byStart = (a: ThreadSummary, b: ThreadSummary) =>
  a.stats.createdAt - b.stats.createdAt || a.id.localeCompare(b.id);

/** The comparison that a tab was opened for. */
export function RaceScreen({ group }: { readonly group: string }) {
  const { tabs, files } = useWorkbench();
  const summaries = useWorkbenchState((state) => state.summaries);
  const threadStates = useWorkbenchState((state) => state.threadStates);
  const models = useWorkbenchState((state) => state.models);
  const approvals = useWorkbenchState((state) => state.approvals);
  const members = useMemo(
    () => summaries.filter(({ raceGroup }) => raceGroup === group).toSorted(byStart),
    [summaries, group],
  );
  return (
    <RaceView
      title={members[0]?.title ?? ""}
      threads={members.flatMap(({ id }) => threadStates.get(id) ?? [])}
      waitingIds={new Set(approvals.map(({ threadId }) => threadId))}
      models={models}
      onOpenThread={tabs.openThread}
      onFilesChanged={() => void files.reloadFiles()}
    />
  );
}

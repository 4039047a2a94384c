/*
 * Draws the rows that the scroll object's store names as shown and puts empty blocks of the right
 * height where the others belong. The list subscribes to that store, works out the facts about the
 * whole thread once for all rows, then walks the shown indexes in ascending order, on which the
 * gap bookkeeping depends. A row's content is chosen by its kind and sits in an error boundary of
 * its own. After rendering, the rows go back to the scroll object.
 */
import { memo, type ReactNode, useLayoutEffect, useMemo } from "react";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { ErrorBoundary } from "../../base/controls/error-boundary.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useStore } from "../../base/state/store.ts";
import type { FallbackModel } from "../messages/notice-card.tsx";
import { CreatedImages } from "../results/created-images.tsx";
import { RunCard } from "../results/run-card.tsx";
import type { ConversationScroll, ShownRows } from "./conversation-scroll.ts";
import { ItemView } from "./item-view.tsx";
import styles from "./row-list.module.css";
import { StepCluster, StepFold } from "./step-headers.tsx";
import { type ThreadFacts, threadFacts } from "./thread-facts.ts";
import type { ThreadRow } from "./thread-rows.ts";

export interface RowListProps {
  readonly rows: readonly ThreadRow[];
  readonly items: readonly ThreadItem[];
  readonly scroll: ConversationScroll;
  readonly running: boolean;
  readonly mode: AgentMode;
  readonly approvals: readonly ApprovalRequest[];
  readonly root: string;
  readonly fallback?: FallbackModel | undefined;
  readonly matches: readonly string[];
  readonly activeMatch: string | undefined;
  readonly onToggle: (key: string) => void;
}

/** The rows that are on the page, with gaps where the others belong. */
export const RowList = memo(function RowList(props: RowListProps) {
  const { rows, items, scroll, running, matches, activeMatch } = props;
  const shown = useStore(scroll.shown, (state) => state);
  // Without a dependency list this runs after every commit, also one that only the store caused,
  // and before the browser paints.
  useLayoutEffect(() => scroll.afterRender(rows));
  const facts = useMemo(() => threadFacts(items, running), [items, running]);
  const found = useMemo(() => new Set(matches), [matches]);

  const parts: ReactNode[] = [];
  let position = 0;
  let gaps = 0;
  // `position` is the first index that neither a row nor a gap covers yet. With the indexes 0, 5
  // and 6 of 10 rows, gaps stand for 1 to 4 and 7 to 9; between 5 and 6 nothing is added, since
  // `end` equals `position`.
  const addGap = (end: number) => {
    if (end <= position) return;
    // The key is the gap's order on the page, not its range, so a gap whose ends move keeps its
    // element and just changes its height.
    parts.push(<div key={`gap ${gaps++}`} style={{ height: scroll.gap(rows, position, end) }} />);
  };
  for (const index of shownIndexes(shown, rows.length, running)) {
    const row = rows[index];
    // `kept` is not cut to the number of rows, so an index from it may have no row. Skipping it
    // before `position` moves keeps the gaps right.
    if (!row) continue;
    addGap(index);
    position = index + 1;
    parts.push(
      <div
        key={row.key}
        ref={scroll.rowRef}
        data-row={row.key}
        data-depth={row.depth || undefined}
        className={joinClasses(
          styles.row,
          row.kind === "item" && styles[row.item.kind],
          found.has(row.key) && styles.match,
          activeMatch === row.key && styles.activeMatch,
        )}
      >
        <ErrorBoundary resetKey={row.kind === "item" ? row.item : undefined}>
          <RowView {...props} row={row} facts={facts} />
        </ErrorBoundary>
      </div>,
    );
  }
  addGap(rows.length);
  return parts;
});

/** The last row stays while the task runs: an answer that streams in keeps its place. */
function shownIndexes({ start, end, kept }: ShownRows, count: number, running: boolean): readonly number[] {
  const indexes = new Set(kept);
  for (let index = start; index < Math.min(end, count); index++) indexes.add(index);
  if (running && count > 0) indexes.add(count - 1);
  // The set drops an index that is both kept and in range. The compare function is needed because
  // a plain sort orders numbers as text, 10 before 9. With start 3, end 6, kept 1 and 4, and 10
  // rows in a running task, the result is 1, 3, 4, 5, 9.
  return [...indexes].sort((a, b) => a - b);
}

function RowView(props: RowListProps & { readonly row: ThreadRow; readonly facts: ThreadFacts }) {
  const { row, facts, running, mode, approvals, root, fallback, onToggle } = props;
  switch (row.kind) {
    case "fold":
      return <StepFold group={row.group} isOpen={row.isOpen} onToggle={() => onToggle(row.key)} />;
    case "cluster":
      return <StepCluster cluster={row.cluster} isOpen={row.isOpen} onToggle={() => onToggle(row.key)} />;
    case "turn-end":
      return (
        <>
          <CreatedImages paths={row.images} />
          {row.message.run && <RunCard item={row.message} root={root} />}
        </>
      );
    // "Last" means the last message for a user item and the last answer for other kinds. While the
    // task runs there is no last answer, so no answer is marked then. Of several waiting
    // approvals, the first in the list is the primary one.
    case "item": {
      const { item } = row;
      const { id, kind } = item;
      return (
        <ItemView
          item={item}
          root={root}
          running={running}
          isLast={id === (kind === "user" ? facts.lastUserId : facts.lastAnswerId)}
          isLive={id === facts.liveReasoningId}
          isRemark={facts.remarkIds.has(id)}
          undoOutput={facts.undoOutputs.get(id)}
          canContinue={id === facts.continuableId}
          fallback={id === facts.continuableId ? fallback : undefined}
          approval={kind === "tool" ? approvals.find(({ toolCallId }) => toolCallId === id) : undefined}
          isPrimary={approvals[0]?.toolCallId === id}
          canEscalate={mode === "ask" || mode === "edits" || mode === "debug"}
        />
      );
    }
  }
}

/*
 * Builds the review panel: a tab with a count badge, and a worktree card in the header above the
 * tabs. The badge and the view are separate nodes, so the view reports its count through `onCount`
 * into a small store that the badge reads.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import { CountBadge } from "../../base/controls/marks.tsx";
import { createStore, type ReadonlyStore, useStore } from "../../base/state/store.ts";
import type { Panel, PanelHost } from "../panel.ts";

/**
 * The dynamic import keeps the view's code out of the start-up path, where `createReviewPanel`
 * runs.
 */
const ReviewView = lazyView(async () => (await import("./review-view.tsx")).ReviewView);
const WorktreeCard = lazyView(async () => (await import("./worktree-card.tsx")).WorktreeCard);

export function createReviewPanel(host: PanelHost): Panel {
  const pending = createStore({ count: 0 });
  return {
    detailTab: {
      id: "review",
      // A function, so the text is looked up when the label is asked for and not once at creation.
      label: () => translate("panel.right.tabReview"),
      badge: <PendingBadge pending={pending} />,
      view: <ReviewView host={host} onCount={(count) => pending.set({ count })} />,
      staysMounted: true,
    },
    detailHeader: <ShownWorktree host={host} />,
  };
}

function PendingBadge({ pending }: { readonly pending: ReadonlyStore<{ count: number }> }) {
  const count = useStore(pending, (state) => state.count);
  return count > 0 && <CountBadge count={count} />;
}

/** Each task gets a card of its own, so that no notice or open question passes to the next. */
function ShownWorktree({ host }: { readonly host: PanelHost }) {
  // Selects the id instead of the thread, which changes with every push during a run. Without a
  // worktree the result is falsy and no card is rendered.
  const threadId = useStore(host.state, ({ thread }) => thread?.summary.worktree && thread.summary.id);
  return threadId && <WorktreeCard key={threadId} host={host} threadId={threadId} />;
}

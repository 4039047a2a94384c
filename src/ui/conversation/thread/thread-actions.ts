/*
 * Gives the items of a conversation one set of callbacks that stays the same object while the
 * component is mounted, yet calls the newest ones from the parent.
 */
import { useLayoutEffect, useRef, useState } from "react";
import type { ThreadViewProps } from "./thread-view.tsx";

/** What the items of a conversation ask their owner for. */
export type ThreadActions = Pick<
  ThreadViewProps,
  | "onApprove"
  | "onAlwaysAllow"
  | "onAllowMcp"
  | "onRestore"
  | "onBranch"
  | "onPin"
  | "onUnsend"
  | "onEdit"
  | "onContinue"
  | "onUndoRun"
  | "onOpenTarget"
  | "onOpenFile"
>;

/** Returns stable functions, so that new callbacks from the parent don't render every item again. */
export function useThreadActions(props: ThreadActions): ThreadActions {
  const latest = useRef(props);
  // Runs after every commit, so the ref holds the callbacks of what is on the page, not of a
  // render that was thrown away.
  useLayoutEffect(() => {
    latest.current = props;
  });
  // The state initialiser runs once per mount. The wrappers read `latest.current` at the time of
  // the call; taking the callbacks out of `props` here would freeze the first ones.
  const [actions] = useState<ThreadActions>(() => ({
    onApprove: (...request) => latest.current.onApprove(...request),
    onAlwaysAllow: () => latest.current.onAlwaysAllow(),
    onAllowMcp: (...request) => latest.current.onAllowMcp(...request),
    onRestore: (itemId) => latest.current.onRestore(itemId),
    onBranch: (itemId) => latest.current.onBranch(itemId),
    onPin: (itemId, pinned) => latest.current.onPin(itemId, pinned),
    onUnsend: (itemId) => latest.current.onUnsend(itemId),
    onEdit: (itemId) => latest.current.onEdit(itemId),
    onContinue: () => latest.current.onContinue(),
    onUndoRun: (...request) => latest.current.onUndoRun(...request),
    onOpenTarget: (target) => latest.current.onOpenTarget(target),
    onOpenFile: (...place) => latest.current.onOpenFile(...place),
  }));
  return actions;
}

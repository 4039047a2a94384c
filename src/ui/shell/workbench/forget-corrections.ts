import { correctionDraftKey } from "../../conversation/composer/drafts.ts";
import type { WorkbenchContext } from "./context.ts";

/**
 * What was typed for a queued message goes once nobody edits the message any more. It may have been saved,
 * sent or removed in another window. Returns the function that stops following.
 */
export function forgetCorrections({ store, drafts }: Pick<WorkbenchContext, "store" | "drafts">): () => void {
  const listEdited = () =>
    [...store.get().threadStates.values()].flatMap(({ queue = [] }) =>
      queue.flatMap(({ id, isBeingEdited }) => (isBeingEdited ? id : [])),
    );
  let before = listEdited();
  return store.subscribe(() => {
    const edited = listEdited();
    for (const id of before) if (!edited.includes(id)) drafts.forget(correctionDraftKey(id));
    before = edited;
  });
}

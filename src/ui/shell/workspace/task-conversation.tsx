/*
 * Gathers what the thread view needs from the workbench state and wraps it in two contexts, one
 * with the conversation's actions and one telling whether the task's folder is lost. The view
 * itself comes from a dynamic import, with an empty box as its placeholder. The items come from
 * the active thread, while threadId serves as the scroll key and picks out the approvals.
 */
import { hasLostFolder } from "../../../shared/threads/has-lost-folder.ts";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import { ConversationActionsContext, LostFolderContext } from "../../conversation/conversation-actions.ts";
import { activeThread, shownMode, workingFolder } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./session-view.module.css";

/** With the Markdown parser and the tool cards it is a quarter of the page, and the home screen needs none of it. */
const ThreadView = lazyView(
  async () => (await import("../../conversation/thread/thread-view.tsx")).ThreadView,
  <div className={styles.loading} />,
);

/** The conversation of the shown task. */
export function TaskConversation({ threadId }: { readonly threadId: string }) {
  const { store, conversation } = useWorkbench();
  const thread = useWorkbenchState(activeThread);
  const folder = useWorkbenchState(workingFolder);
  const mode = useWorkbenchState(shownMode);
  // Can hold requests of other threads too; the render keeps those whose threadId matches.
  const approvals = useWorkbenchState((state) => state.approvals);
  const searchOpen = useWorkbenchState((state) => state.searchOpen);
  // Called before the early return, since React needs the same hooks in the same order on each
  // render. That is why it has to accept an undefined model id.
  const fallback = useFallbackModel(thread?.summary.modelId);
  if (!thread) return null;
  return (
    <ConversationActionsContext value={conversation}>
      <LostFolderContext value={hasLostFolder(thread.summary)}>
        <ThreadView
          scrollKey={threadId}
          mode={mode}
          items={thread.items}
          projectPath={folder ?? thread.summary.cwd}
          isRemote={thread.summary.remote !== undefined}
          running={thread.running}
          startedAt={thread.startedAt}
          approvals={approvals.filter((request) => request.threadId === threadId)}
          fallback={fallback}
          subscribeToSent={conversation.onSent}
          searchOpen={searchOpen}
          onCloseSearch={() => store.set({ searchOpen: false })}
        />
      </LostFolderContext>
    </ConversationActionsContext>
  );
}

/** Offered when the task's own model can't go on. */
function useFallbackModel(modelId: string | undefined) {
  const { conversation } = useWorkbench();
  const id = usePreference("fallbackModel");
  const model = useWorkbenchState((state) => state.models.find((listed) => listed.id === id));
  // No offer when the preference names no listed model, or names the one the task already uses:
  // with "a" as both, there is nothing to switch to.
  if (!model || model.id === modelId) return undefined;
  return { name: model.name, run: conversation.continueWithFallback };
}

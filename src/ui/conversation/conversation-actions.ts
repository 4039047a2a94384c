import { createContext, useContext } from "react";
import type { AgentMode } from "../../shared/settings/preferences.ts";
import type { UndoRunAnswer } from "./results/run-card.tsx";

/** What the items of a conversation ask of the workbench. */
export interface ConversationActions {
  respondApproval(approvalId: string, approved: boolean): Promise<unknown>;
  changeMode(mode: AgentMode): Promise<unknown>;
  allowMcpTool(approvalId: string, scope: "tool" | "server"): Promise<unknown>;
  /** Returns whether the files and the conversation were taken back. */
  restoreTo(itemId: string): Promise<boolean>;
  branch(itemId: string): Promise<unknown>;
  pinMessage(itemId: string, pinned: boolean): unknown;
  unsend(itemId: string): Promise<unknown>;
  editMessage(itemId: string): Promise<unknown>;
  continueTask(): Promise<unknown>;
  undoRun(itemId: string, redo: boolean, force: boolean): Promise<UndoRunAnswer>;
  /** Opens a web address or a path, and returns whether that worked. */
  openTarget(target: string): Promise<boolean>;
  /** Opens a file in the editor; its path is relative to the working folder. */
  openFile(path: string, line?: number): unknown;
}

/** Its value must stay the same object: another one would render every item again. */
export const ConversationActionsContext = createContext<ConversationActions | undefined>(undefined);

/** Whether the task's worktree was removed, so that no step can be taken back any more. */
export const LostFolderContext = createContext(false);

export function useConversationActions(): ConversationActions {
  const actions = useContext(ConversationActionsContext);
  if (!actions) throw new Error("There is no conversation around this component.");
  return actions;
}

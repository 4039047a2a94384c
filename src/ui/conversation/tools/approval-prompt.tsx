import { useRef } from "react";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import type { ToolItem } from "../../../shared/threads/thread-items.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import { useApprovalKey } from "../approval-key.ts";
import { useConversationActions } from "../conversation-actions.ts";
import { useRememberedState } from "../remembered-state.ts";
import type { ApprovalChoice, Choices } from "./choice-button.tsx";
import type { ToolDescriptor } from "./describe-tool-call.ts";
import { PermissionPrompt } from "./permission-prompt.tsx";
import { PlanApproval } from "./plan-approval.tsx";
import { TakeoverPrompt } from "./takeover-prompt.tsx";

export interface ApprovalPromptProps {
  readonly item: ToolItem;
  readonly root?: string | undefined;
  readonly approval: ApprovalRequest;
  readonly descriptor: ToolDescriptor;
  /** The first request of the task, which the keys answer. */
  readonly isPrimary: boolean;
  /** Offers a mode in which routine actions no longer ask. */
  readonly canEscalate: boolean;
}

/** A call that waits for the person: a step that they have to do, a plan, or a permission. */
export function ApprovalPrompt(props: ApprovalPromptProps) {
  const { item, approval, descriptor, isPrimary } = props;
  const { respondApproval, changeMode, allowMcpTool } = useConversationActions();
  const { approvalId, critical } = approval;
  const [choice, setChoice] = useRememberedState<ApprovalChoice | undefined>(
    `answer ${approvalId}`,
    undefined,
  );
  const approveButton = useRef<HTMLButtonElement>(null);

  const send = (answer: ApprovalChoice): Promise<unknown> => {
    if (answer === "always") return changeMode("auto");
    if (answer === "mcp-tool") return allowMcpTool(approvalId, "tool");
    if (answer === "mcp-server") return allowMcpTool(approvalId, "server");
    return respondApproval(approvalId, answer === "yes");
  };
  const choose = async (answer: ApprovalChoice) => {
    if (choice) return;
    setChoice(answer);
    let isFinal = false;
    try {
      await send(answer);
      isFinal = answer === "yes" || answer === "no";
    } finally {
      // A new rule may leave this request open, and then it still needs an answer.
      if (!isFinal) setChoice(undefined);
    }
  };
  useApprovalKey(approveButton, isPrimary && !critical && !choice, () => void choose("yes"));

  const choices: Choices = { choice, isPrimary, choose, approveButton };
  if (item.toolName === toolNames.requestUserTakeover)
    return <TakeoverPrompt choices={choices} reason={descriptor.detail} />;
  if (item.toolName === toolNames.proposePlan) return <PlanApproval choices={choices} input={item.input} />;
  return <PermissionPrompt {...props} choices={choices} />;
}

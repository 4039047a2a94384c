import type { PermissionOption } from "@agentclientprotocol/sdk";
import { redactSecrets } from "../../../../shared/redact-secrets.ts";
import { translate } from "../../../../shared/texts/translate.ts";
import type { Approvals } from "../../approvals/approvals.ts";
import type { LiveThread } from "../../live-thread.ts";
import { type AgentCall, previewCall } from "./agent-call.ts";
import { judgeAgentCall } from "./judge-agent-call.ts";

export interface PermissionRequest {
  readonly agentName: string;
  readonly call: AgentCall;
  readonly options: readonly PermissionOption[];
  /** Aborted when the run has ended or the agent has withdrawn the request. */
  readonly signal: AbortSignal;
}

/** Returns the id of the option to choose; undefined when none fits, or nobody waits for it any more. */
export async function answerPermission(
  approvals: Approvals,
  thread: LiveThread,
  request: PermissionRequest,
): Promise<string | undefined> {
  const verb = (await isApproved(approvals, thread, request)) ? "allow" : "reject";
  if (request.signal.aborted) return undefined;
  const find = (kind: string) => request.options.find((option) => option.kind === kind);
  return (find(`${verb}_once`) ?? find(`${verb}_always`))?.optionId;
}

async function isApproved(
  approvals: Approvals,
  thread: LiveThread,
  request: PermissionRequest,
): Promise<boolean> {
  const { agentName, call, signal } = request;
  const { mode } = thread;
  const decision = await judgeAgentCall(mode, call, await approvals.rulesFor(thread));
  if (signal.aborted) return false;
  // The person may have changed the mode while this was judged. Then the new one counts.
  if (mode !== thread.mode) return isApproved(approvals, thread, request);

  const question = {
    sessionId: thread.id,
    toolCallId: call.itemId,
    // The title is often the whole command, and goes into the audit log and notifications.
    toolName: redactSecrets(call.title ?? call.kind ?? "tool"),
    input: call.rawInput ?? {},
    signal,
  };
  const { action, reason, critical } = decision;
  if (action === "ask") {
    thread.changeItem("tool", call.itemId, { preview: previewCall(call, thread.summary.cwd) });
    const why = reason ?? translate("core.localAgents.asks", { agent: agentName });
    return (await approvals.askPerson(thread, question, { reason: why, critical })).approved;
  }
  approvals.log.record(thread, question, action === "allow" ? "allowed" : "denied", reason);
  if (action === "deny") thread.changeItem("tool", call.itemId, { status: "denied", error: reason });
  return action === "allow";
}

import { randomUUID } from "node:crypto";
import type { ApprovalQuestion } from "../../../agent/agent.ts";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ApprovalAnswer, ApprovalRequest } from "../../../shared/threads/approvals.ts";
import type { ToolItem } from "../../../shared/threads/thread-items.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import type { Broadcast } from "../../core/broadcast.ts";
import type { PreferenceStore } from "../../core/store/preferences.ts";
import type { SystemNotice } from "../../core/system/notices.ts";
import type { PermissionDecision } from "../../workspace/guard/permission.ts";
import type { EngineParts } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";
import type { CallLog } from "./call-log.ts";

/** What settled a request: the person, a change of mode or settings, a timeout, or the end of the agent. */
export type AnsweredBy = "user" | "mode" | "timeout" | "stop";

export interface WaitingCall {
  request: ApprovalRequest;
  readonly call: ApprovalQuestion;
  /** Absent for a call that belongs to no thread. */
  readonly thread: LiveThread | undefined;
  readonly run: Run | undefined;
}

export interface PersonRequestsOptions extends Pick<EngineParts, "browser" | "computer"> {
  readonly settings: Pick<PreferenceStore, "prefs">;
  readonly emit: Broadcast;
  readonly notify: (notice: SystemNotice) => void;
  readonly log: CallLog;
}

/* What the agent reads after a refusal. Threads recognise these texts, so they are never translated. */
const refusals = {
  timeout: "Onay zaman aşımına uğradı; işlem reddedildi.",
  // Go on without this step if there is a way; otherwise explain and stop.
  handOver:
    "Kullanıcı bu adımı yapmadı. Görevi bu adım olmadan sürdürmenin bir yolu varsa onu dene; yoksa durumu kullanıcıya açıkla ve dur.",
  other: "Kullanıcı bu işlemi reddetti.",
};

export const refused: ApprovalAnswer = { approved: false, reason: refusals.other };

/** Calls that wait for the person, for as long as it takes. Each is answered exactly once. */
export class PersonRequests {
  private readonly options: PersonRequestsOptions;
  private readonly waiting = new Map<
    string,
    WaitingCall & { readonly timer?: NodeJS.Timeout; resume(answer: ApprovalAnswer): void }
  >();

  constructor(options: PersonRequestsOptions) {
    this.options = options;
  }

  get all(): readonly WaitingCall[] {
    return [...this.waiting.values()];
  }

  find(approvalId: string): WaitingCall | undefined {
    return this.waiting.get(approvalId);
  }

  ask(
    thread: LiveThread | undefined,
    call: ApprovalQuestion,
    { reason, critical }: Pick<PermissionDecision, "reason" | "critical">,
  ): Promise<ApprovalAnswer> {
    const { emit, browser, settings, log } = this.options;
    const { toolCallId, toolName, input } = call;
    const request: ApprovalRequest = {
      approvalId: randomUUID(),
      threadId: thread?.id ?? call.sessionId,
      toolCallId,
      toolName,
      input,
      ...(reason && { reason }),
      ...(critical && { critical }),
    };
    log.record(thread, call, "asked", reason);
    if (thread) {
      if (toolName === toolNames.requestUserTakeover) browser.beginHandOver(thread, handOverReason(input));
      this.notifyOf(thread, call);
      showStatus(thread, call, "awaiting");
    }
    return new Promise((resume) => {
      const minutes = settings.prefs().approvalTimeoutMin;
      const timeOut = () => this.answer(request.approvalId, false, "timeout");
      const timer = minutes > 0 ? setTimeout(timeOut, minutes * 60_000).unref() : undefined;
      this.waiting.set(request.approvalId, { request, call, thread, run: thread?.run, timer, resume });
      emit({ type: "approval", request });
      const withdraw = () => this.answer(request.approvalId, false, "stop");
      call.signal?.addEventListener("abort", withdraw, { once: true });
    });
  }

  /** Tells the person the present reason, when the mode, the rules or the language have changed. */
  explain(approvalId: string, { reason, critical }: Pick<PermissionDecision, "reason" | "critical">): void {
    const waiting = this.waiting.get(approvalId);
    if (!waiting || reason === waiting.request.reason) return;
    waiting.request = { ...waiting.request, reason, critical };
    this.options.emit({ type: "approval", request: waiting.request });
  }

  /** Returns false if the request is no longer pending. */
  answer(approvalId: string, approved: boolean, by: AnsweredBy): boolean {
    const waiting = this.waiting.get(approvalId);
    if (!waiting) return false;
    this.waiting.delete(approvalId);
    clearTimeout(waiting.timer);
    const { call, thread, run } = waiting;
    const { emit, browser, computer, settings, log } = this.options;

    if (thread && call.toolName === toolNames.requestUserTakeover) browser.endHandOver(thread);
    // Like a running call, one that waits when its agent is stopped was not refused, but cut off.
    const status = approved ? "running" : by === "stop" ? "error" : "denied";
    thread?.changeItem("tool", call.toolCallId, { status });
    if (approved && by === "user" && call.toolName === toolNames.computerAction) {
      computer.stepApproved(call.toolCallId);
    }
    const isAgreed = by === "user" || thread?.mode === "full";
    if (approved && isAgreed && run && call.toolName === toolNames.proposePlan) run.isPlanApproved = true;
    log.record(thread, call, approved ? "approved" : by === "timeout" ? "timeout" : "declined");
    if (by === "timeout") {
      const minutes = settings.prefs().approvalTimeoutMin;
      thread?.addNotice(translate("core.engine.notices.approvalTimedOut", { minutes }), "warn");
    }

    waiting.resume(approved ? { approved } : { approved, reason: refusalOf(call, by) });
    emit({ type: "approval-cleared", approvalId });
    return true;
  }

  private notifyOf(thread: LiveThread, call: ApprovalQuestion): void {
    const { notify, log } = this.options;
    const title = call.toolName === toolNames.requestUserTakeover ? "handoffTitle" : "approvalTitle";
    notify({
      kind: "approval",
      threadId: thread.id,
      title: translate(`core.engine.notify.${title}`),
      body: `${thread.summary.title}: ${firstPart(log.describe(thread, call), 120)}`,
    });
  }
}

/** A sub-agent's call gets an item only when it has a status to show. */
export function showStatus(thread: LiveThread, call: ApprovalQuestion, status: ToolItem["status"]): void {
  const { toolCallId: id, toolName, input } = call;
  if (!thread.changeItem("tool", id, { status })) thread.add({ kind: "tool", id, toolName, input, status });
}

function handOverReason(input: unknown): string {
  const reason = isRecord(input) ? input.reason : undefined;
  return firstPart(String(reason ?? translate("core.engine.handoffDefaultReason")), 500);
}

function refusalOf({ toolName }: ApprovalQuestion, by: AnsweredBy): string {
  if (by === "timeout") return refusals.timeout;
  return toolName === toolNames.requestUserTakeover ? refusals.handOver : refusals.other;
}

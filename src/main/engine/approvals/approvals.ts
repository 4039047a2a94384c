import type { ApprovalQuestion, ToolCall } from "../../../agent/agent.ts";
import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import type { ApprovalAnswer, ApprovalRequest } from "../../../shared/threads/approvals.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import type { Broadcast } from "../../core/broadcast.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import type { SystemNotice } from "../../core/system/notices.ts";
import { refusalOfApps } from "../../workspace/guard/checks/checks-for-every-mode.ts";
import { toolCallIntents } from "../../workspace/guard/checks/intents.ts";
import { decidePermission, isCoveredByPlan } from "../../workspace/guard/guard.ts";
import type { PermissionDecision, PermissionOptions } from "../../workspace/guard/permission.ts";
import type { ApprovalGate, EngineParts } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import { type RemoteThreads, ServerOutOfSight } from "../remote/remote-threads.ts";
import type { ThreadRecords } from "../threads/thread-records.ts";
import { CallLog } from "./call-log.ts";
import { CallRules } from "./call-rules.ts";
import { type AnsweredBy, PersonRequests, refused, showStatus, type WaitingCall } from "./person-requests.ts";

export interface ApprovalsOptions
  extends Pick<EngineParts, "instructions" | "browser" | "computer" | "mcpOriginOf"> {
  readonly settings: SettingsStore;
  readonly threads: ThreadRecords;
  readonly emit: Broadcast;
  readonly notify: (notice: SystemNotice) => void;
  readonly remote: Pick<RemoteThreads, "surroundingsOf">;
  /** Whether the person's last message asks for a step that sends something in the person's name. */
  readonly reviewStep: (thread: LiveThread, call: ToolCall) => Promise<boolean>;
}

type CallContext = Pick<ApprovalQuestion, "sessionId" | "toolCallId" | "signal">;

/**
 * The gate for every tool call of every agent: the guard decides what it can, and the person decides the
 * rest.
 */
export class Approvals implements ApprovalGate {
  readonly log: CallLog;
  private readonly options: ApprovalsOptions;
  private readonly rules: CallRules;
  private readonly requests: PersonRequests;
  private readonly stepsOfAllowedCalls = new WeakSet<ApprovalQuestion>();

  constructor(options: ApprovalsOptions) {
    const { settings } = options;
    this.options = options;
    this.log = new CallLog(settings, options);
    this.rules = new CallRules(settings, options);
    this.requests = new PersonRequests({ ...options, log: this.log });
  }

  readonly requestApproval = async (call: ApprovalQuestion): Promise<ApprovalAnswer> => {
    try {
      return await this.judge(call);
    } catch (error) {
      if (!(error instanceof ServerOutOfSight)) throw error;
      return { approved: false, reason: error.message };
    }
  };

  private async judge(call: ApprovalQuestion): Promise<ApprovalAnswer> {
    const thread = this.options.threads.forSession(call.sessionId);
    const run = thread?.run;
    for (;;) {
      const mode = modeOf(thread);
      const rules = await this.rulesForCall(thread, call);
      const decision = await decidePermission(mode, call.toolName, call.input, rules);
      const otherYes =
        decision.action === "ask"
          ? await this.findStandingApproval(thread, call, decision, rules)
          : undefined;
      // A stopped agent must not start anything, or ask the person anything.
      if (call.signal?.aborted || (thread && (!run || run.isOver))) return refused;
      // The person may have changed the mode meanwhile; then the call is judged again.
      if (mode !== modeOf(thread)) continue;

      if (otherYes) {
        this.log.record(thread, call, "allowed", otherYes);
        return { approved: true };
      }
      if (decision.action === "ask") return this.askPerson(thread, call, decision);
      return decision.action === "deny"
        ? this.deny(thread, call, decision)
        : this.allow(thread, call, decision);
    }
  }

  /**
   * Judges one computer step of a call that has been allowed as a whole. The checks for every mode still
   * apply; the mode's own questions are asked only under smart approval, where the person has not seen the
   * call.
   */
  async approveScriptStep(
    { sessionId, toolCallId, signal }: CallContext,
    app: string,
    step: unknown,
  ): Promise<ApprovalAnswer> {
    if (modeOf(this.options.threads.forSession(sessionId)) === "plan") return refused;
    const call = {
      sessionId,
      toolCallId,
      signal,
      toolName: toolNames.computerAct,
      input: { app, steps: [step] },
    };
    this.stepsOfAllowedCalls.add(call);
    return this.requestApproval(call);
  }

  /** For the app that a running call has found, which the model may have spelled in a way that the guard missed. */
  findAppRefusal({ sessionId, toolCallId }: CallContext, names: readonly string[]): string | undefined {
    const thread = this.options.threads.forSession(sessionId);
    const decision = refusalOfApps(names, modeOf(thread));
    const call = { sessionId, toolCallId, toolName: toolNames.computerState, input: { app: names[0] } };
    if (decision) this.log.record(thread, call, "denied", decision.reason);
    return decision?.reason;
  }

  /**
   * Asks the person about a call that is judged elsewhere. Resolves with the answer, or with whatever ended
   * the request first.
   */
  askPerson(
    thread: LiveThread | undefined,
    call: ApprovalQuestion,
    decision: Pick<PermissionDecision, "reason" | "critical">,
  ): Promise<ApprovalAnswer> {
    return this.requests.ask(thread, call, decision);
  }

  /** The settings of the person, the organisation and the thread that govern its agents' calls. */
  rulesFor(thread: LiveThread): Promise<PermissionOptions> {
    return this.rules.optionsFor(thread);
  }

  /** All pending approval requests. */
  list(): readonly ApprovalRequest[] {
    return this.requests.all.map(({ request }) => request);
  }

  /** Settles a request with the person's answer. Returns false if it is no longer pending. */
  respond(approvalId: string, approved: boolean): boolean {
    return this.requests.answer(approvalId, approved, "user");
  }

  declineApprovals(threadId: string): void {
    for (const { request } of this.requests.all) {
      if (request.threadId === threadId) this.respond(request.approvalId, false);
    }
  }

  recheckThread(thread: LiveThread): Promise<number> {
    return this.recheck(this.requests.all.filter((waiting) => waiting.thread === thread));
  }

  /** Judges all pending requests again after a settings change. Returns how many that settled. */
  recheckAll(): Promise<number> {
    return this.recheck(this.requests.all);
  }

  /**
   * Lets the tool, or all tools of its server, run without asking from now on. A request that is still
   * pending afterwards needs approval for another reason.
   */
  async allowMcpTool(approvalId: string, scope: "tool" | "server"): Promise<void> {
    const waiting = this.requests.find(approvalId);
    const key = waiting && this.rules.mcpKeyFor(waiting.call.toolName, waiting.thread, scope);
    if (!key) return;
    const { settings } = this.options;
    const keys = new Set([...settings.prefs().mcpAlwaysAllow, key]);
    await settings.setPreferences({ mcpAlwaysAllow: [...keys] });
    await this.recheckAll();
  }

  private async rulesForCall(
    thread: LiveThread | undefined,
    call: ApprovalQuestion,
  ): Promise<PermissionOptions> {
    const surroundings = thread && (await this.options.remote.surroundingsOf(thread, call.toolName));
    return {
      ...(await this.rules.optionsFor(thread, surroundings?.home)),
      ...surroundings,
      isStepOfAllowedCall: this.stepsOfAllowedCalls.has(call),
    };
  }

  /** Returns what approves the call in the person's place: an approved plan, or the reviewer model. */
  private async findStandingApproval(
    thread: LiveThread | undefined,
    call: ApprovalQuestion,
    { strict, review }: PermissionDecision,
    rules: PermissionOptions,
  ): Promise<"plan" | "reviewer" | undefined> {
    const { toolName, input } = call;
    const isPlanned =
      thread?.run?.isPlanApproved &&
      !strict &&
      toolName !== toolNames.proposePlan &&
      !toolCallIntents(toolName, input).includes("delete") &&
      (await isCoveredByPlan(toolName, input, rules));
    if (isPlanned) return "plan";
    const isReviewed = review && thread?.mode === "auto" && this.options.settings.prefs().approvalReviewer;
    return isReviewed && (await this.options.reviewStep(thread, call)) ? "reviewer" : undefined;
  }

  private allow(
    thread: LiveThread | undefined,
    call: ApprovalQuestion,
    { reason, reasonKey }: PermissionDecision,
  ): ApprovalAnswer {
    const isListed = reasonKey === "core.permissions.allow.allowedCommand";
    this.log.record(thread, call, isListed ? "allowed-by-list" : "allowed", reason);
    if (isListed || reasonKey === "core.permissions.allow.readOnlyCommand") {
      thread?.changeItem("tool", call.toolCallId, { autoApproved: true });
    }
    // In other modes a plan that runs without a question has only been shown, not agreed to.
    if (call.toolName === toolNames.proposePlan && thread?.run && thread.mode === "full")
      thread.run.isPlanApproved = true;
    return { approved: true };
  }

  private deny(
    thread: LiveThread | undefined,
    call: ApprovalQuestion,
    { reason }: PermissionDecision,
  ): ApprovalAnswer {
    this.log.record(thread, call, "denied", reason);
    if (thread) showStatus(thread, call, "denied");
    return { approved: false, ...(reason && { reason }) };
  }

  private async recheck(calls: readonly WaitingCall[]): Promise<number> {
    const settled = await Promise.all(
      calls.map((waiting) =>
        this.recheckCall(waiting).catch((error: unknown) => {
          if (error instanceof ServerOutOfSight) return false;
          throw error;
        }),
      ),
    );
    return settled.filter(Boolean).length;
  }

  private async recheckCall({ thread, call, request }: WaitingCall): Promise<boolean> {
    const by: AnsweredBy = "mode";
    const mode = modeOf(thread);
    if (thread && isLocalAgent(thread.summary.modelId)) {
      // The guard can't judge the calls of local agents. In these modes nothing may be changed at all.
      const changesNothing = mode === "plan" || mode === "question";
      return changesNothing && this.requests.answer(request.approvalId, false, by);
    }
    const rules = await this.rulesForCall(thread, call);
    const decision = await decidePermission(mode, call.toolName, call.input, rules);
    if (mode !== modeOf(thread)) return false;
    if (decision.action !== "ask") {
      return this.requests.answer(request.approvalId, decision.action === "allow", by);
    }
    this.requests.explain(request.approvalId, decision);
    return false;
  }
}

const modeOf = (thread: LiveThread | undefined) => thread?.mode ?? "ask";

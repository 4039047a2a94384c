import { randomUUID } from "node:crypto";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { refreshTimeZone } from "../../../shared/node/refresh-time-zone.ts";
import type { ScheduleEntry, ScheduleRun } from "../../../shared/settings/schedules.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadState, ThreadUsage } from "../../../shared/threads/thread.ts";
import type { Broadcast } from "../../core/broadcast.ts";
import { waitForGateway } from "../../core/gateway/wait-for-gateway.ts";
import { noticePreferences, type SystemNotice } from "../../core/system/notices.ts";
import { type Launch, type LaunchServices, launchRun } from "./launch-run.ts";
import { decideRun, type Occasion } from "./run-decision.ts";
import { noticeOfResult, runResultOf } from "./run-result.ts";
import { ScheduleHistory } from "./schedule-history.ts";

const schedulerTickMs = 20_000;

export interface SchedulerOptions extends LaunchServices {
  readonly emit: Broadcast;
  readonly notify: (notice: SystemNotice, isForced: boolean) => void;
}

export interface RunStart {
  readonly threadId?: string;
  /** Why nothing was started. */
  readonly skippedReason?: string;
}

interface ActiveRun {
  readonly schedule: ScheduleEntry;
  /** Has no thread while the run is starting; until then no update counts for it. */
  record: ScheduleRun;
  /** Of a dedicated thread, when the run began. */
  usageBefore?: ThreadUsage;
  /** The request of its agent that the person was last told about. */
  approvalId?: string;
}

/** Starts scheduled tasks when they are due, and follows each run into the schedule's history. */
export class Scheduler {
  private readonly options: SchedulerOptions;
  private readonly history: ScheduleHistory;
  /** By schedule: none has two runs at once. */
  private readonly active = new Map<string, ActiveRun>();
  private timer?: NodeJS.Timeout;
  private readonly ending = new AbortController();

  constructor(options: SchedulerOptions) {
    this.options = options;
    this.history = new ScheduleHistory(options.settings, options.emit);
  }

  start(): void {
    if (this.timer || this.ending.signal.aborted) return;
    this.closeCutOffRuns();
    void this.runDue("startup");
    this.timer = setInterval(() => void this.runDue("tick"), schedulerTickMs).unref();
  }

  dispose(): void {
    this.ending.abort();
    clearInterval(this.timer);
    this.active.clear();
  }

  broadcast(): void {
    this.history.broadcast();
  }

  /** Also for a schedule that is switched off. Its next time stays. */
  async runNow(scheduleId: string): Promise<RunStart> {
    const schedule = this.options.settings.getSchedule(scheduleId);
    if (!schedule) throw new Error(translate("core.scheduler.errors.notFound"));
    return this.execute(schedule, Date.now());
  }

  /**
   * Starts the due runs one after another. Calls may overlap, so that a start which waits for the person holds
   * up no other schedule: each is read afresh, and its time moves on before the first wait.
   */
  async runDue(occasion: Occasion): Promise<void> {
    const { settings } = this.options;
    // The person may have travelled since the last time.
    refreshTimeZone();
    for (const { id } of settings.schedules()) {
      const schedule = settings.getSchedule(id);
      if (!schedule || this.ending.signal.aborted) continue;
      const decision = decideRun(schedule, Date.now(), occasion);
      const { nextRunAt } = decision;
      const saving = nextRunAt === schedule.nextRunAt ? undefined : this.history.update(id, { nextRunAt });
      if (decision.action === "run") await this.execute(schedule, decision.scheduledFor, saving);
      if (decision.action === "skip") {
        const note = translate(
          `core.scheduler.notes.skippedWhile${occasion === "tick" ? "Asleep" : "Closed"}`,
        );
        await this.skip(id, newRun(decision.scheduledFor), { outcome: "skipped_missed", note });
      }
      await saving;
    }
  }

  /** The last session of the application ended before these runs did. */
  private closeCutOffRuns(): void {
    const note = translate("core.engine.notices.appClosed");
    for (const { id, history } of this.options.settings.schedules()) {
      for (const run of history) {
        if (run.finishedAt !== undefined || this.active.get(id)?.record.id === run.id) continue;
        void this.history.record(id, { ...run, outcome: "stopped", note, finishedAt: Date.now() });
      }
    }
  }

  handleEngineUpdate(message: UpdateMessage): void {
    for (const run of this.active.values()) {
      const { threadId } = run.record;
      if (threadId === undefined) continue;
      if (message.type === "thread" && message.state.summary.id === threadId && !message.state.running) {
        this.finish(run, message.state);
      } else if (message.type === "threads" && !message.threads.some(({ id }) => id === threadId)) {
        this.finish(run, undefined);
      } else if (message.type === "approval" || message.type === "approval-cleared") {
        this.followApprovals(run);
      }
    }
  }

  /**
   * For a run that is due, `saving` is the write of the next time, which must be on the disk before anything is
   * paid for.
   */
  private async execute(
    schedule: ScheduleEntry,
    scheduledFor: number,
    saving?: Promise<void>,
  ): Promise<RunStart> {
    const { id } = schedule;
    const record = newRun(scheduledFor);
    const previous = this.active.get(id);
    if (previous) {
      const note = translate("core.scheduler.notes.skippedStillRunning");
      return this.skip(id, record, { outcome: "skipped_missed", note, threadId: previous.record.threadId });
    }
    const project = this.options.settings.getProject(schedule.projectPath);
    if (!project)
      return this.skip(id, record, {
        outcome: "error",
        note: translate("core.scheduler.notes.projectRemoved"),
      });

    const run: ActiveRun = { schedule, record };
    this.active.set(id, run);
    await Promise.all([saving, this.history.record(id, record, { lastRunAt: record.startedAt })]);
    // The computer may just have woken up, and nobody is there to try again.
    if (saving) await waitForGateway(this.options.settings, this.ending.signal);
    if (this.ending.signal.aborted) return { skippedReason: translate("core.engine.notices.appClosed") };
    if (saving && !this.options.settings.getSchedule(id)) {
      this.active.delete(id);
      return { skippedReason: translate("core.scheduler.errors.notFound") };
    }
    const launch = await launchRun(this.options, schedule, project).catch(
      (error: unknown): Launch => ({ kind: "refused", outcome: "error", note: errorMessage(error) }),
    );
    if (launch.kind === "refused") {
      this.close(run, { outcome: launch.outcome, note: launch.note });
      return { skippedReason: launch.note };
    }
    await this.follow(run, launch.threadId, launch.usageBefore);
    return { threadId: launch.threadId };
  }

  private async follow(run: ActiveRun, threadId: string, usageBefore?: ThreadUsage): Promise<void> {
    const { id, target } = run.schedule;
    run.usageBefore = usageBefore;
    run.record = { ...run.record, threadId };
    void this.history.record(id, run.record, {
      dedicatedThreadId: target === "dedicated_thread" ? threadId : undefined,
    });
    // The agent may have asked, failed or finished while the run was starting.
    this.followApprovals(run);
    const thread = await this.options.engine.getThread(threadId);
    if (!thread?.running) this.finish(run, thread);
  }

  private followApprovals(run: ActiveRun): void {
    const request = this.options.engine.approvals
      .list()
      .find(({ threadId }) => threadId === run.record.threadId);
    if (request?.approvalId === run.approvalId) return;
    run.approvalId = request?.approvalId;
    const note = request && translate("core.scheduler.notes.awaitingApproval", { tool: request.toolName });
    run.record = { ...run.record, outcome: request ? "awaiting_approval" : "running", note };
    void this.history.record(run.schedule.id, run.record);
    if (!request) return;
    this.notify({
      kind: "approval",
      threadId: request.threadId,
      title: translate("core.scheduler.notify.awaitingApprovalTitle"),
      body: translate("core.scheduler.notify.awaitingApprovalBody", {
        name: this.nameOf(run),
        tool: request.toolName,
      }),
    });
  }

  private finish(run: ActiveRun, thread: ThreadState | undefined): void {
    this.close(run, runResultOf(thread, run.usageBefore));
  }

  private close(run: ActiveRun, result: Partial<ScheduleRun>): void {
    const { id } = run.schedule;
    if (this.active.get(id) !== run) return;
    this.active.delete(id);
    const record = { ...run.record, ...result, finishedAt: Date.now() };
    void this.history.record(id, record);
    const notice = noticeOfResult(this.nameOf(run), record);
    if (notice) this.notify(notice);
  }

  private async skip(
    scheduleId: string,
    record: ScheduleRun,
    result: Partial<ScheduleRun>,
  ): Promise<RunStart> {
    await this.history.record(scheduleId, { ...record, ...result, finishedAt: record.startedAt });
    return { skippedReason: result.note };
  }

  private nameOf({ schedule }: ActiveRun): string {
    return (this.options.settings.getSchedule(schedule.id) ?? schedule).name;
  }

  /** Nobody watches a scheduled run, so its notifications also show while the window is in front. */
  private notify(notice: SystemNotice): void {
    if (this.options.settings.prefs()[noticePreferences[notice.kind]]) this.options.notify(notice, true);
  }
}

const newRun = (scheduledFor: number): ScheduleRun => ({
  id: randomUUID(),
  scheduledFor,
  startedAt: Date.now(),
  outcome: "running",
});

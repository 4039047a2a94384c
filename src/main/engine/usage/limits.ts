/*
 * Decides whether work may begin and stops running work once its money is used up. findProblem is
 * the gate before work: policy, then spending limits, then the plan. enforce is called after a
 * cost was added, and looks at the spending limits for all running threads before it looks at the
 * budget of the one thread. Both rely on spentIn, which adds up the threads in memory, the saved
 * ones in listed and the usage log. findProblem refreshes listed each time it gets past the policy
 * and the local agents, and enforceNewLimit fills it when a limit appears during a run.
 */
import type { Model } from "../../../shared/account/models.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import { policyViolation } from "../../../shared/settings/policy.ts";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { accountCostSince, periodTotals } from "../../../shared/threads/period-statistics.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { syncThreadStats } from "../../../shared/threads/thread-statistics.ts";
import { unreadableDevicePolicy } from "../../core/policy/device-policy.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import type { SystemNotice } from "../../core/system/notices.ts";
import type { WorkLimits } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import type { ThreadRecords } from "../threads/thread-records.ts";

export interface LimitsOptions {
  readonly settings: SettingsStore;
  readonly threads: ThreadRecords;
  readonly notify: (notice: SystemNotice) => void;
  /** Ends a thread's run without a notice. */
  readonly stop: (thread: LiveThread) => void;
  /**
   * A function and not a list, because the models can be refreshed while this object lives.
   */
  readonly models: () => readonly Model[];
  readonly refreshModels: () => Promise<unknown>;
  /** Why the plan allows no new work, if so. */
  readonly findAllowanceProblem: () => Promise<string | null>;
}

/**
 * The models count together: the work passes as local only if each of them is a local agent, and
 * one paid model is enough for the limits to apply.
 */
export interface Work {
  readonly mode: AgentMode;
  readonly modelIds: readonly string[];
}

/** Enforces the organisation's policy, the person's spending limits, the plan and each thread's budget. */
export class Limits implements WorkLimits {
  private readonly options: LimitsOptions;
  /**
   * As they were when work last began under a spending limit. Only threads in memory have changed since.
   * Without a limit they aren't read, so that no message waits for the disk.
   */
  private listed: readonly ThreadSummary[] | undefined;

  constructor(options: LimitsOptions) {
    this.options = options;
  }

  async assertMayWork(work?: Work): Promise<void> {
    const problem = await this.findProblem(work);
    if (problem) throw new Error(problem);
  }

  /** Why no work may begin, in the person's words. */
  async findProblem(work?: Work): Promise<string | null> {
    // The policy comes first because it needs neither disk nor network and applies to local agents
    // too. The check for these also asks for the length, since every is true for an empty list and
    // would let work without models skip the limits.
    const { threads, models, refreshModels, findAllowanceProblem } = this.options;
    const policyProblem = this.policyProblem(work);
    if (policyProblem) return policyProblem;
    // Local agents are paid for elsewhere.
    if (work?.modelIds.length && work.modelIds.every(isLocalAgent)) return null;
    const [listed] = await Promise.all([
      this.hasSpendingLimit() ? threads.list() : undefined,
      // Budgets need prices. If the gateway can't provide them, the work fails anyway.
      models().length === 0 && refreshModels().catch(() => {}),
    ]);
    // Must be set before spendingProblem, which reads it. Without a limit it becomes undefined
    // again, and that is how enforce notices a limit that is set later.
    this.listed = listed;
    return this.spendingProblem() ?? findAllowanceProblem();
  }

  /** Checks only the organisation's policy and the lock on full access. */
  policyProblem(work?: Work): string | null {
    // The marker for an unreadable device policy arrives as a block's message, so it has to be
    // compared before the general case, which would show it to the person as it is.
    const { settings } = this.options;
    const block = settings.managedBlock();
    if (block?.kind === "update") return translate("core.policy.updateRequired", { version: block.version });
    if (block?.message === unreadableDevicePolicy) return translate("core.policy.deviceUnreadable");
    if (block?.message) return translate("core.policy.stoppedWithMessage", { message: block.message });
    if (block) return translate("core.policy.stopped");

    if (work?.mode === "full" && settings.prefs().fullAccessLocked) {
      return translate("core.main.errors.fullAccessLocked");
    }
    // Without work there is no mode or model to judge, so only a block of all work can be
    // reported.
    const violation = work && policyViolation(settings.managedPolicy(), work);
    if (!violation) return null;
    return violation.kind === "model"
      ? translate("core.policy.modelNotAllowed", { model: violation.model })
      : translate("core.policy.modeNotAllowed");
  }

  /**
   * Stops what has crossed a limit. With a spending limit but no list yet, it reads the list first
   * and then calls itself again, so in that case the stop comes after this method has returned.
   */
  enforce(thread?: LiveThread): void {
    const { threads, stop } = this.options;
    // The person has set the limit since the work began.
    if (!this.listed && this.hasSpendingLimit()) return void this.enforceNewLimit(thread);
    const problem = this.spendingProblem();
    if (problem) {
      // The threads are collected before the loop, so that stopping one can't disturb the
      // iteration. budgetHit then takes each out of isSpending, so a further call doesn't stop it
      // or add the notice twice.
      const running = [...threads.live].filter(isSpending);
      for (const each of running) {
        each.change({ budgetHit: true });
        each.addNotice(translate("core.engine.notices.spendLimitStopped", { message: problem }), "warn");
        stop(each);
      }
    } else if (thread && isSpending(thread)) {
      this.enforceBudget(thread);
    }
  }

  private async enforceNewLimit(thread?: LiveThread): Promise<void> {
    try {
      this.listed = await this.options.threads.list();
    } catch (error) {
      console.error("The other tasks don't count towards the spending limit:", error);
      // An empty list and not undefined: enforce takes undefined as a reason to read again, and
      // would go round in circles while the disk fails. The threads in memory and the usage log
      // still count.
      this.listed = [];
    }
    this.enforce(thread);
  }

  private enforceBudget(thread: LiveThread): void {
    const { settings, notify, stop } = this.options;
    const { budgetUsd, title } = thread.summary;
    const cost = thread.state.usage.estimatedCost;
    // No budget, no known cost or no run means that there is nothing to compare or to stop.
    if (budgetUsd === null || cost === null || !thread.run) return;
    // With 80 percent and a budget of $1.00 the warning comes from $0.80 on. Zero turns it off.
    const percent = settings.prefs().budgetWarnPercent;
    const amounts = { cost: this.money(cost), budget: this.money(budgetUsd) };
    const announce = (kind: "budgetHit" | "budgetWarn", body: string) =>
      notify({
        kind: "budget",
        threadId: thread.id,
        title: translate(`core.engine.notify.${kind}Title`),
        body,
      });

    // Reaching the budget exactly is enough. This case comes first, so a request that jumps from
    // $0.50 to $1.20 ends the run without a warning before it.
    if (cost >= budgetUsd) {
      thread.change({ budgetHit: true });
      thread.addNotice(translate("core.engine.notices.budgetHit", amounts), "warn");
      announce("budgetHit", translate("core.engine.notify.budgetHitBody", { title }));
      stop(thread);
    } else if (percent > 0 && cost >= (budgetUsd * percent) / 100 && !thread.run.hasWarnedOfBudget) {
      // Kept on the run, so the later requests of the same run stay silent.
      thread.run.hasWarnedOfBudget = true;
      thread.addNotice(translate("core.engine.notices.budgetWarn", { percent, ...amounts }), "warn");
      announce("budgetWarn", translate("core.engine.notify.budgetWarnBody", { title, percent }));
    }
  }

  /**
   * Only null means no limit. A limit of 0 is a real one, and it is reached before anything is
   * spent.
   */
  private hasSpendingLimit(): boolean {
    const { dailyLimitUsd, monthlyLimitUsd } = this.options.settings.prefs();
    return dailyLimitUsd !== null || monthlyLimitUsd !== null;
  }

  private spendingProblem(): string | null {
    const { dailyLimitUsd, monthlyLimitUsd } = this.options.settings.prefs();
    // Adds up the spending only for a limit that is set. A limit counts as reached when the
    // spending equals it, so $5.00 of $5.00 stops work.
    const problem = (limit: number | null, range: "today" | "month", text: "dailyLimit" | "monthlyLimit") => {
      const spent = limit === null ? 0 : this.spentIn(range);
      if (limit === null || spent < limit) return null;
      return translate(`core.engine.errors.${text}`, { spent: this.money(spent), limit: this.money(limit) });
    };
    return problem(dailyLimitUsd, "today", "dailyLimit") ?? problem(monthlyLimitUsd, "month", "monthlyLimit");
  }

  /**
   * Each dollar must count once, though it can be on record in several places. A thread in memory
   * replaces its saved copy, which may be out of date, and log entries of a thread that is still
   * known are left out. Entries without a thread have no id to match and so always count.
   */
  private spentIn(range: "today" | "month"): number {
    const { settings, threads } = this.options;
    const now = Date.now();
    const live = [...threads.live].map(({ state }) => ({ ...state.summary, stats: syncThreadStats(state) }));
    const others = (this.listed ?? []).filter(({ id }) => !threads.find(id));
    const all = [...live, ...others];
    // A deleted thread may be back from the trash.
    const ids = new Set<string | undefined>(all.map(({ id }) => id));
    const beside = settings.accountUsageLog().filter(({ threadId }) => !ids.has(threadId));
    return periodTotals(all, range, now).costUsd + accountCostSince(beside, range, now).costUsd;
  }

  private money(amountUsd: number): string {
    return formatMoney(amountUsd, this.options.settings.prefs());
  }
}

/**
 * Tells which threads a limit may stop. Runs with an occupation or that are over are left alone,
 * as are threads already stopped for money and local agents, which are paid for elsewhere.
 */
const isSpending = ({ run, state }: LiveThread): boolean =>
  run !== undefined &&
  !run.occupation &&
  !run.isOver &&
  !state.budgetHit &&
  !isLocalAgent(state.summary.modelId);

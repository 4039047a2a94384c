import type { Account } from "../../../shared/account/account.ts";
import {
  type AllowanceAlert,
  type AllowanceLevel,
  nextAllowanceLevels,
  walletMatters,
} from "../../../shared/account/allowances.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { Broadcast } from "../broadcast.ts";
import type { ConnectionStore } from "../store/connection.ts";
import type { PreferenceStore } from "../store/preferences.ts";
import { networkOptions } from "./ask-gateway.ts";
import { fetchAccount } from "./fetch-account.ts";

export interface AccountMonitorOptions {
  readonly settings: Pick<ConnectionStore, "gatewayUrl" | "apiKey" | "onConnection"> &
    Pick<PreferenceStore, "prefs">;
  readonly broadcast: Broadcast;
  /** How many tasks are at work. */
  runningTasks(): number;
  /** Allowances came close to their limit or reached it. */
  onAlerts(alerts: readonly AllowanceAlert[], account: Account): void;
}

const pollMs = { whileWorking: 20_000, atRest: 120_000 };

/**
 * Knows the account behind the key in use and what is left of its allowances. With the key or the address
 * it changes at once: from then on nothing of the former account is told any more.
 */
export class AccountMonitor {
  private readonly options: AccountMonitorOptions;
  private readonly stopFollowing: () => void;
  private account: Account | null = null;
  private levels: ReadonlyMap<string, AllowanceLevel> = new Map();
  private reading: Promise<Account> | undefined;
  private timer: NodeJS.Timeout | undefined;
  private isPolling = false;

  constructor(options: AccountMonitorOptions) {
    this.options = options;
    this.stopFollowing = options.settings.onConnection(() => this.reset());
  }

  get current(): Account | null {
    return this.account;
  }

  /** Asks the gateway now. Callers that arrive meanwhile get the same answer. */
  refresh(): Promise<Account> {
    if (!this.reading) {
      const reading: Promise<Account> = this.read(() => this.reading === reading).finally(() => {
        if (this.reading === reading) this.reading = undefined;
      });
      this.reading = reading;
    }
    return this.reading;
  }

  /** Null when the account can't be read. */
  async ensureFresh(maxAgeMs = 30_000): Promise<Account | null> {
    const { account } = this;
    if (account && Date.now() - account.fetchedAt < maxAgeMs) return account;
    return this.refresh().catch(() => null);
  }

  /** Reads now and then again and again, more often while tasks are at work. */
  start(): void {
    if (this.isPolling) return;
    this.isPolling = true;
    void this.poll();
  }

  dispose(): void {
    this.stopFollowing();
    this.isPolling = false;
    clearTimeout(this.timer);
  }

  private async poll(): Promise<void> {
    const { settings, runningTasks } = this.options;
    // The next cycle tries again.
    if (settings.apiKey() !== null) await this.refresh().catch(() => {});
    if (!this.isPolling) return;
    const pauseMs = runningTasks() > 0 ? pollMs.whileWorking : pollMs.atRest;
    this.timer = setTimeout(() => void this.poll(), pauseMs).unref();
  }

  private reset(): void {
    this.account = null;
    this.levels = new Map();
    this.reading = undefined;
  }

  private async read(isCurrent: () => boolean): Promise<Account> {
    const { settings, broadcast, onAlerts } = this.options;
    const apiKey = settings.apiKey();
    if (apiKey === null) throw new Error(translate("core.gateway.apiKeyNotSet"));
    const access = { gatewayUrl: settings.gatewayUrl(), apiKey };
    const answer = await fetchAccount(access, networkOptions(settings.prefs())).then(
      (account) => ({ account }),
      (error: unknown) => ({ error }),
    );
    // Whoever waits wants to know of the account that is in use now.
    if (!isCurrent()) return this.refresh();
    if ("error" in answer) throw answer.error;

    const { account } = answer;
    const { budgetWarnPercent, lowBalanceUsd } = settings.prefs();
    const { levels, alerts } = nextAllowanceLevels(this.levels, account.allowances, {
      warnPercent: budgetWarnPercent,
      lowBalanceUsd,
      walletMatters: walletMatters(account),
    });
    this.account = account;
    this.levels = levels;
    broadcast({ type: "account", account });
    if (alerts.length > 0) onAlerts(alerts, account);
    return account;
  }
}

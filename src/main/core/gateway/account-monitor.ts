import type { Account } from "../../../shared/account/account.ts";
import {
  type AllowanceAlert,
  type AllowanceLevel,
  nextAllowanceLevels,
  walletMatters,
} from "../../../shared/account/allowances.ts";
import type { Broadcast } from "../broadcast.ts";
import { fetchAccount } from "./fetch-account.ts";
import { type GatewaySettings, readForConnection } from "./read-for-connection.ts";

export interface AccountMonitorOptions {
  readonly settings: GatewaySettings;
  readonly broadcast: Broadcast;
  /** How many tasks are at work. */
  runningTasks(): number;
  /** Allowances came close to their limit or reached it. */
  onAlerts(alerts: readonly AllowanceAlert[], account: Account): void;
}

const pollMs = { whileWorking: 20_000, atRest: 120_000 };

/** Tracks the current key's account and what is left of its allowances. */
export class AccountMonitor {
  /** Fetches the account now. Rejects with a message for the person, and then keeps the previous state. */
  readonly refresh: () => Promise<Account>;
  private readonly options: AccountMonitorOptions;
  private account: Account | null = null;
  private levels: ReadonlyMap<string, AllowanceLevel> = new Map();
  private timer: NodeJS.Timeout | undefined;
  private isPolling = false;

  constructor(options: AccountMonitorOptions) {
    this.options = options;
    this.refresh = readForConnection(options.settings, fetchAccount, (account) => this.persist(account));
    options.settings.onConnection(() => {
      this.account = null;
      this.levels = new Map();
    });
  }

  get current(): Account | null {
    return this.account;
  }

  /** Null when the account can't be read. */
  async ensureFresh(maxAgeMs = 30_000): Promise<Account | null> {
    const { account } = this;
    if (account && Date.now() - account.fetchedAt < maxAgeMs) return account;
    return this.refresh().catch(() => null);
  }

  /** Polls the account, more often while tasks are running. */
  start(): void {
    if (this.isPolling) return;
    this.isPolling = true;
    void this.poll();
  }

  dispose(): void {
    this.isPolling = false;
    clearTimeout(this.timer);
  }

  private async poll(): Promise<void> {
    // Without a key, or a network, the next cycle tries again.
    await this.refresh().catch(() => {});
    if (!this.isPolling) return;
    const pauseMs = this.options.runningTasks() > 0 ? pollMs.whileWorking : pollMs.atRest;
    this.timer = setTimeout(() => void this.poll(), pauseMs).unref();
  }

  private persist(account: Account): void {
    const { settings, broadcast, onAlerts } = this.options;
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
  }
}

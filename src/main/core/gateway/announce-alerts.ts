import type { Account } from "../../../shared/account/account.ts";
import { alertMessage, blockMessage } from "../../../shared/account/allowance-texts.ts";
import { type AllowanceAlert, allowanceBlock } from "../../../shared/account/allowances.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import type { Preferences } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SystemNotice } from "../system/notices.ts";

export interface AlertActions {
  readonly prefs: Preferences;
  /** Adds a warning to every running task. */
  notifyRunningTasks(text: string): void;
  stopRunningTasks(note: string): void;
  notify(notice: SystemNotice): void;
}

/** Notifies the person of each alert, and stops running tasks when nothing pays for them any more. */
export function announceAlerts(
  alerts: readonly AllowanceAlert[],
  account: Account,
  { prefs, notifyRunningTasks, stopRunningTasks, notify }: AlertActions,
): void {
  const now = Date.now();
  const money = (amount: number) => formatMoney(amount, prefs, "wallet");
  const block = alerts.some(({ level }) => level === "full") ? allowanceBlock(account, now) : null;
  for (const alert of alerts) {
    const isFull = alert.level === "full";
    const text = alertMessage(alert, now, money, prefs.budgetWarnPercent);
    // A task that is stopped says why by itself.
    if (!isFull || !block) notifyRunningTasks(text);
    notify({
      kind: "budget",
      threadId: "",
      title: translate(`core.main.notifyPlan.${isFull ? "limitReached" : "limitApproaching"}`),
      body: text,
    });
  }
  if (!block) return;
  stopRunningTasks(
    `${blockMessage(block, now, money)} ${translate("core.main.notifyPlan.runningTasksStopped")}`,
  );
}

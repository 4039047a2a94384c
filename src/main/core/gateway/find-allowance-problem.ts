import { blockMessage } from "../../../shared/account/allowance-texts.ts";
import { allowanceBlock } from "../../../shared/account/allowances.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import type { Preferences } from "../../../shared/settings/preferences.ts";
import type { AccountMonitor } from "./account-monitor.ts";

/** Returns why the plan blocks new work, worded for the person. An unreadable account blocks nothing. */
export async function findAllowanceProblem(
  monitor: Pick<AccountMonitor, "ensureFresh">,
  prefs: Preferences,
): Promise<string | null> {
  if (!allowanceBlock(await monitor.ensureFresh(), Date.now())) return null;
  // The person may just have topped up.
  const block = allowanceBlock(await monitor.ensureFresh(0), Date.now());
  return block && blockMessage(block, Date.now(), (amount) => formatMoney(amount, prefs, "wallet"));
}

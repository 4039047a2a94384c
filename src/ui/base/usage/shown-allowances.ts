import type { Account, Allowance } from "../../../shared/account/account.ts";
import { isMonthlyAllowance, isWalletAllowance } from "../../../shared/account/allowances.ts";

/** "plan": what the person pays for; "api": the limits that all requests count against. */
export type AllowanceScope = "wallet" | "plan" | "api";

/** What a month includes comes first, the wallet last. */
export const shownAllowances = ({ allowances }: Account, scope?: AllowanceScope): readonly Allowance[] =>
  allowances
    .filter((allowance) => scope === undefined || isInScope(allowance, scope))
    .toSorted((one, other) => weight(one) - weight(other));

function isInScope(allowance: Allowance, scope: AllowanceScope): boolean {
  if (isWalletAllowance(allowance)) return scope !== "api";
  return isMonthlyAllowance(allowance) ? scope === "plan" : scope === "api";
}

function weight(allowance: Allowance): number {
  if (isWalletAllowance(allowance)) return 9;
  if (isMonthlyAllowance(allowance)) return allowance.kind === "images" ? -1 : -2;
  return allowance.period === "minute" ? 5 : 0;
}

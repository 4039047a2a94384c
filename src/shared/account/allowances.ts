/*
 * Judges how full each allowance of an account is, when that deserves an alert, and what stops new
 * work. What remains decides whether an allowance is used up, and an unknown remainder never
 * counts as that. Nothing is stored here: for alerts to come once per rise, the levels of one
 * round must be passed in as the previous ones of the next.
 */
import type { Account, Allowance } from "./account.ts";

export const isWalletAllowance = ({ kind, limit }: Allowance): boolean => kind === "usd" && limit === null;

export const isMonthlyAllowance = ({ period }: Allowance): boolean => period === "month";

/** Whether the wallet pays for work now: always, never, or because an allowance is used up. */
export function walletMatters({ billingMode, allowances }: Account): boolean {
  if (billingMode === "wallet") return true;
  if (billingMode === "unlimited") return false;
  // An allowance that overflows but isn't used up yet leaves the wallet out of play.
  return allowances.some(
    (allowance) =>
      allowance.enforcement === "overflow_to_wallet" && allowance.limit !== null && isUsedUp(allowance),
  );
}

const isUsedUp = ({ remaining }: Allowance): boolean => remaining !== null && remaining <= 0;

/** The used share from 0 to 1, or null where there is none. */
export function allowanceRatio({ limit, used }: Allowance): number | null {
  // Besides unknown numbers this keeps out a limit of 0, which would divide by zero.
  if (limit === null || limit <= 0 || used === null) return null;
  // Use beyond the limit still gives 1: 120 of 100 is full, not 1.2.
  return Math.min(Math.max(used / limit, 0), 1);
}

/**
 * Ordered by severity, because a rise is found by comparing positions in this list.
 */
const allowanceLevels = ["ok", "warn", "full"] as const;
export type AllowanceLevel = (typeof allowanceLevels)[number];

/** When the person wants to be warned; 0 switches a warning off. */
export interface AllowanceThresholds {
  readonly warnPercent: number;
  readonly lowBalanceUsd: number;
  readonly walletMatters: boolean;
}

export function allowanceAlertLevel(allowance: Allowance, thresholds: AllowanceThresholds): AllowanceLevel {
  const { limit, remaining } = allowance;
  const isWallet = isWalletAllowance(allowance);
  // A wallet has no limit to measure against, so the caller says whether it counts.
  const counts = isWallet ? thresholds.walletMatters : limit !== null && limit > 0;
  if (!counts || remaining === null) return "ok";
  if (remaining <= 0) return "full";
  return isLow(allowance, thresholds) ? "warn" : "ok";
}

function isLow(allowance: Allowance, { warnPercent, lowBalanceUsd }: AllowanceThresholds): boolean {
  // The wallet is measured in dollars left, everything else in percent used.
  if (isWalletAllowance(allowance)) return lowBalanceUsd > 0 && (allowance.remaining ?? 0) <= lowBalanceUsd;
  return warnPercent > 0 && usedPercent(allowance) >= warnPercent;
}

const usedPercent = (allowance: Allowance): number => (allowanceRatio(allowance) ?? 0) * 100;

export interface AllowanceAlert {
  readonly id: string;
  readonly level: "warn" | "full";
  readonly allowance: Allowance;
}

/**
 * Returns each allowance's level, and an alert for each that rose. A warning is cleared only when the value
 * has clearly recovered, so that one hovering around its threshold doesn't warn repeatedly.
 */
export function nextAllowanceLevels(
  previous: ReadonlyMap<string, AllowanceLevel>,
  allowances: readonly Allowance[],
  thresholds: AllowanceThresholds,
): { readonly levels: ReadonlyMap<string, AllowanceLevel>; readonly alerts: readonly AllowanceAlert[] } {
  const levels = new Map<string, AllowanceLevel>();
  const alerts: AllowanceAlert[] = [];
  for (const allowance of allowances) {
    const { id } = allowance;
    // An allowance seen for the first time starts as "ok", so it can raise an alert at once.
    const before = previous.get(id) ?? "ok";
    const now = allowanceAlertLevel(allowance, thresholds);
    // With a warning at 80 percent, 80 used of 100 warns, 75 keeps the warning without a second
    // alert, and 69 ends it.
    const level = now === "ok" && before === "warn" && !hasRecovered(allowance, thresholds) ? "warn" : now;
    levels.set(id, level);
    if (level !== "ok" && allowanceLevels.indexOf(level) > allowanceLevels.indexOf(before)) {
      alerts.push({ id, level, allowance });
    }
  }
  return { levels, alerts };
}

function hasRecovered(allowance: Allowance, { warnPercent, lowBalanceUsd }: AllowanceThresholds): boolean {
  // With a low balance of 4 dollars, the warning stays until more than 6 are left.
  if (isWalletAllowance(allowance)) return (allowance.remaining ?? 0) > 1.5 * lowBalanceUsd;
  return allowanceRatio(allowance) !== null && usedPercent(allowance) < warnPercent - 10;
}

export interface AllowanceBlock {
  readonly allowance: Allowance;
  readonly reason: "quota" | "wallet";
}

/** The allowance that keeps new work from starting, or null. */
export function allowanceBlock(account: Account | null, now: number): AllowanceBlock | null {
  if (!account || account.billingMode === "unlimited") return null;
  const wallet = account.allowances.find(({ id }) => id === "wallet");
  const emptyWallet = wallet && isUsedUp(wallet) ? wallet : undefined;
  const blocking = account.allowances.find((allowance) => {
    const { limit, resetsAt, enforcement } = allowance;
    if (isWalletAllowance(allowance) || limit === null || !isUsedUp(allowance)) return false;
    // The numbers may date from before the reset, so a limit whose reset time has come no longer
    // blocks, even if nothing remained.
    const hasReset = resetsAt !== null && resetsAt <= now;
    // A hard limit blocks by itself, any other only when the wallet is empty too.
    return !hasReset && (enforcement === "hard" || emptyWallet !== undefined);
  });
  // Comes before the wallet check, so a used-up quota is the reason given when both would block.
  if (blocking) return { allowance: blocking, reason: "quota" };
  const isWalletPaying = account.billingMode === "wallet" && account.connectionMode !== "byok";
  return emptyWallet && isWalletPaying ? { allowance: emptyWallet, reason: "wallet" } : null;
}

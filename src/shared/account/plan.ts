import { currentLocale, translate } from "../texts/translate.ts";
import type { Account, Allowance } from "./account.ts";
import { allowanceRatio, isWalletAllowance } from "./allowances.ts";

const namedPlans = ["free", "team", "enterprise"] as const;
const planCodes = { FREE: "free", BASIC: "basic", PREMIUM: "premium" } as const;

type PlanFacts = Pick<
  Account,
  "plan" | "planKey" | "planName" | "planNames" | "quotaPlan" | "billingMode" | "isAdmin"
>;

/** As the gateway names the plan in the person's language, or else as we know it. */
export function planDisplayName(account: PlanFacts): string {
  const { plan, planKey, planName, planNames, quotaPlan, billingMode } = account;
  if (planKey) {
    const known = namedPlans.find((name) => name === planKey);
    const own = planNames?.[currentLocale()];
    if (own) return own;
    return known ? translate(`core.allowances.plan.${known}`) : planNames?.en || planName || planKey;
  }
  const code = quotaPlan || plan;
  if (billingMode === "wallet") {
    return translate(`core.allowances.plan.${code === "PREMIUM" ? "team" : "starter"}`);
  }
  const name = Object.hasOwn(planCodes, code) ? planCodes[code as keyof typeof planCodes] : undefined;
  return name ? translate(`core.allowances.plan.${name}`) : code;
}

/** What a subscription includes each month. */
export interface SubscriptionSummary {
  readonly usage: Allowance | null;
  readonly images: Allowance | null;
  /** Work goes on from the wallet when the allowance is used up. */
  readonly overflow: boolean;
  readonly resetsAt: number | null;
}

/** Null for an administrator, and for accounts without a subscription. */
export function subscriptionInfo(account: Account | null | undefined): SubscriptionSummary | null {
  if (!account || account.isAdmin) return null;
  const find = (name: string) => account.allowances.find(({ id }) => id === name) ?? null;
  const usage = find("subscription_usage");
  const images = find("subscription_images");
  if (!usage && !images) return null;
  return {
    usage,
    images,
    overflow:
      account.billingMode === "subscription_then_wallet" || usage?.enforcement === "overflow_to_wallet",
    resetsAt: (usage ?? images)?.resetsAt ?? null,
  };
}

/** From 0 to 100; null while nobody knows. */
export function subscriptionPercentLeft(info: SubscriptionSummary | null): number | null {
  const used = info?.usage && allowanceRatio(info.usage);
  return typeof used === "number" ? 100 - used * 100 : null;
}

/** Per-minute limits fluctuate; below this share they are not shown. */
const leastMinutePercent = 50;

/** The one allowance that matters most now: what is nearest to its end, or the wallet that pays. */
export function headlineAllowance(
  account: Pick<Account, "billingMode" | "allowances"> | null,
  warnPercent: number,
): Allowance | null {
  if (!account || account.billingMode === "unlimited") return null;
  const { allowances, billingMode } = account;
  const wallet = allowances.find(({ id }) => id === "wallet");
  // With warnings off, only a limit that is used up takes the wallet's place.
  const nearPercent = warnPercent || 100;
  const percentOf = (allowance: Allowance) => (allowanceRatio(allowance) ?? 0) * 100;
  const [top] = allowances
    .filter((allowance) => !isWalletAllowance(allowance) && allowanceRatio(allowance) !== null)
    .filter(
      (allowance) =>
        allowance.period !== "minute" || percentOf(allowance) >= Math.max(nearPercent, leastMinutePercent),
    )
    .toSorted((a, b) => percentOf(b) - percentOf(a));
  if (!top) return wallet ?? null;
  if (billingMode === "wallet") return percentOf(top) >= nearPercent ? top : (wallet ?? top);
  const isPaidByWallet =
    top.remaining !== null &&
    top.remaining <= 0 &&
    top.enforcement === "overflow_to_wallet" &&
    (wallet?.remaining ?? 0) > 0;
  return isPaidByWallet && wallet ? wallet : top;
}

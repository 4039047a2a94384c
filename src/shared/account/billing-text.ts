/*
 * Picks one translated sentence about who pays, going from the most specific fact to the vaguest.
 */
import { translate } from "../texts/translate.ts";
import type { Account, BillingMode } from "./account.ts";
import { planDisplayName } from "./plan.ts";

/**
 * Has no entry for "unlimited" and "unknown", so both must be dealt with before the lookup.
 */
const texts = {
  wallet: "panel.allowance.billingWallet",
  quota_then_wallet: "panel.allowance.billingQuotaThenWallet",
  subscription: "panel.allowance.billingSubscription",
  subscription_then_wallet: "panel.allowance.billingSubscriptionThenWallet",
} as const satisfies Partial<Record<BillingMode, string>>;

/** Who pays for requests, in a sentence; empty when nobody knows. */
export function billingModeText(account: Account): string {
  const { billingMode, connectionMode } = account;
  const plan = planDisplayName(account);
  // Checked first, so this connection mode outweighs every billing mode, even "unlimited".
  if (connectionMode === "byok") return translate("panel.allowance.billingByok", { plan });
  if (billingMode === "unlimited") return translate("panel.allowance.billingUnlimited");
  if (billingMode !== "unknown") return translate(texts[billingMode], { plan });
  return account.plan ? translate("panel.usage.namedPlan", { plan }) : "";
}

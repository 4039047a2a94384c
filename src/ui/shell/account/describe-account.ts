/*
 * Puts the signed-in person, their plan and what remains of the subscription into a few words. The
 * person comes from the settings and the rest from the account, so without an account the person
 * is still described, while the plan is empty and what is left is undefined.
 */
import type { Account } from "../../../shared/account/account.ts";
import { planDisplayName, subscriptionInfo, subscriptionPercentLeft } from "../../../shared/account/plan.ts";
import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import { formatPercent } from "../../../shared/texts/numbers.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { describePerson, type PersonDescription } from "../../base/format/describe-person.ts";

/** Who is signed in, in the few words that there is room for. */
export interface AccountDescription extends PersonDescription {
  /** "Pro plan · 68% left"; empty when nobody knows. */
  readonly plan: string;
  /** What is left of a subscription. */
  readonly left: string | undefined;
}

export function describeAccount(
  settings: Pick<PublicSettings, "gatewayUrl" | "signedInAs">,
  account: Account | undefined,
): AccountDescription {
  const percent = subscriptionPercentLeft(subscriptionInfo(account));
  // Only null counts as unknown, so 0 percent left is still shown as a figure.
  const left = percent === null ? undefined : formatPercent(percent);
  const plan = planLabel(account);
  return {
    ...describePerson(settings),
    plan: plan && left ? translate("wb.account.planWithUsage", { plan, percent: left }) : plan,
    left,
  };
}

/**
 * An administrator's label wins over any plan. A plan without a planKey shows its own code with a
 * capital first letter, so "PRO" or "pro" becomes "Pro".
 */
function planLabel(account: Account | undefined): string {
  if (account?.isAdmin) return translate("wb.account.planAdmin");
  if (!account?.plan) return "";
  const code = account.plan;
  const plan = account.planKey
    ? planDisplayName(account)
    : code.slice(0, 1).toUpperCase() + code.slice(1).toLowerCase();
  return translate("wb.account.plan", { plan });
}

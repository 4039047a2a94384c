/*
 * Shows the account's plan and what is left of it, all drawn from the shared account state. Known
 * figures stay on screen when a later refresh fails, with a note saying so; without an account,
 * `AccountUnknown` takes their place. The two helper components receive an account that is already
 * known, so they need no null checks. Administrators see neither the plan button nor the links at
 * the foot.
 */
import type { Account } from "../../../shared/account/account.ts";
import { billingModeText } from "../../../shared/account/billing-text.ts";
import { planDisplayName, subscriptionInfo } from "../../../shared/account/plan.ts";
import { Button } from "../../base/controls/button.tsx";
import { GaugeIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { AllowanceMeters } from "../../base/usage/allowance-meters.tsx";
import { SubscriptionUsage } from "../../base/usage/subscription-usage.tsx";
import { isAccountLoading, useSettings } from "../settings-context.ts";
import { WebButton } from "../web-button.tsx";
import styles from "./account.module.css";
import { AccountUnknown } from "./account-unknown.tsx";
import { RefreshAccount } from "./refresh-account.tsx";

/** The plan, and what is left of it. */
export function PlanCard() {
  const { t } = useLocale();
  const state = useSettings().account;
  // `account` and `error` can be set together, when a refresh failed but earlier figures remain.
  // The note about it is held back during a new refresh, whose result is still open.
  const { account, error, isRefreshing } = state;
  return (
    <div className={styles.card}>
      <div className={styles.cardHead}>
        <div className={styles.names}>
          <span>{t("settings.account.plan.current")}</span>
          {isAccountLoading(state) ? (
            <span className={styles.nameToCome} />
          ) : (
            <strong>{account ? planName(account) : "—"}</strong>
          )}
        </div>
        <RefreshAccount />
        {account && !account.isAdmin && <PlanButton account={account} />}
      </div>
      {account && error && !isRefreshing && (
        <p className={styles.stale}>{t("settings.account.plan.refreshFailed")}</p>
      )}
      {account ? <PlanUse account={account} /> : <AccountUnknown bars={2} />}
    </div>
  );

  // Administrators get a fixed label instead of a plan name. An empty name becomes the dash that
  // also stands for an unknown account. The declaration is hoisted, so the markup above can call
  // it.
  function planName(known: Account): string {
    return known.isAdmin ? t("wb.account.planAdmin") : planDisplayName(known) || "—";
  }
}

function PlanButton({ account }: { readonly account: Account }) {
  const { t } = useLocale();
  // Matches by prefix, so each billing mode that starts with "subscription" leads to the plain
  // "manage" button, and others to the primary "upgrade" one.
  const isSubscribed = account.billingMode.startsWith("subscription");
  return (
    <WebButton path="/dashboard/plans" look={isSubscribed ? "plain" : "primary"}>
      {t(`settings.account.plan.${isSubscribed ? "manage" : "upgrade"}`)}
    </WebButton>
  );
}

function PlanUse({ account }: { readonly account: Account }) {
  const { t } = useLocale();
  const { openSection } = useSettings();
  // Settles two choices at once: with a subscription its usage is shown and the meters cover the
  // "wallet" scope; without one the billing mode is put in words and the meters cover "plan".
  const hasSubscription = subscriptionInfo(account) !== null;
  return (
    <>
      {hasSubscription ? (
        <SubscriptionUsage account={account} isCompact isBare />
      ) : (
        <p className={styles.billing}>{billingModeText(account)}</p>
      )}
      <AllowanceMeters account={account} scope={hasSubscription ? "wallet" : "plan"} />
      {!account.isAdmin && (
        <div className={styles.cardFoot}>
          <Button icon={<GaugeIcon size={13} />} onClick={() => openSection("usage")}>
            {t("settings.usage.open")}
          </Button>
          <WebButton path="/dashboard/balance">{t("wb.account.billing")}</WebButton>
        </div>
      )}
    </>
  );
}

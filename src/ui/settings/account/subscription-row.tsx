/*
 * Shows what is left of a subscription, or an offer to get one. The early returns handle an
 * unknown account, then a subscription, then an administrator; whoever remains sees the offer,
 * whose button opens the plans page.
 */
import { planDisplayName, subscriptionInfo } from "../../../shared/account/plan.ts";
import { Button } from "../../base/controls/button.tsx";
import { SparkIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { SubscriptionUsage } from "../../base/usage/subscription-usage.tsx";
import { openDashboardPage } from "../../base/web-pages.ts";
import { useSettings } from "../settings-context.ts";
import styles from "./account.module.css";
import { AccountUnknown } from "./account-unknown.tsx";

/** What is left of the subscription, or what one would bring. */
export function SubscriptionRow() {
  const { t } = useLocale();
  const { account } = useSettings().account;
  // Covers both loading and failure, which `AccountUnknown` tells apart. Below this line `account`
  // is known to be set.
  if (!account) return <AccountUnknown bars={1} />;
  // Comes before the `isAdmin` test, so an administrator with a subscription still sees its usage.
  // The hint on the next line is for administrators without one.
  if (subscriptionInfo(account)) return <SubscriptionUsage account={account} />;
  if (account.isAdmin) return <p className={styles.hint}>{t("panel.usage.adminAccount")}</p>;
  return (
    <div className={styles.card}>
      <div className={styles.cardHead}>
        <SparkIcon size={15} />
        <div className={styles.names}>
          <span>{t("settings.usage.none.eyebrow", { plan: planDisplayName(account) })}</span>
          <strong>{t("settings.usage.none.title")}</strong>
        </div>
        <Button look="primary" onClick={() => void openDashboardPage("plans")}>
          {t("settings.usage.none.cta")} ↗
        </Button>
      </div>
      <p className={styles.hint}>{t("settings.usage.none.body")}</p>
    </div>
  );
}

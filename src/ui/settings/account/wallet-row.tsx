/*
 * Shows the balance of an account, with buttons to refresh it and to open the balance page. The
 * account must already be known, so there is no loading view here. `RefreshAccount` works on the
 * shared state rather than on the `account` prop.
 */
import type { Account } from "../../../shared/account/account.ts";
import { billingModeText } from "../../../shared/account/billing-text.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import { subscriptionInfo } from "../../../shared/account/plan.ts";
import { Button } from "../../base/controls/button.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { openDashboardPage } from "../../base/web-pages.ts";
import { useEdits } from "../settings-context.ts";
import styles from "./account.module.css";
import { RefreshAccount } from "./refresh-account.tsx";

/** The money that is left. */
export function WalletRow({ account }: { readonly account: Account }) {
  const { t } = useLocale();
  // `formatMoney` takes the settings as well as the amount. The billing mode is added under the
  // balance only when the account has no subscription.
  const settings = useEdits((state) => state.settings);
  return (
    <div className={styles.cardHead}>
      <div className={styles.names}>
        <strong>{formatMoney(account.balanceUsd, settings, "wallet")}</strong>
        {!subscriptionInfo(account) && <span>{billingModeText(account)}</span>}
      </div>
      <RefreshAccount />
      <Button onClick={() => void openDashboardPage("balance")}>{t("settings.usage.wallet.topUp")} ↗</Button>
    </div>
  );
}

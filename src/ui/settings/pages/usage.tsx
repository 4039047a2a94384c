/*
 * Lists the usage section: subscription, wallet, API limits and a button that opens the usage page
 * of the dashboard. What the wallet and limits entries contain depends on the account.
 */
import { subscriptionInfo } from "../../../shared/account/plan.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { Button } from "../../base/controls/button.tsx";
import { AllowanceMeters } from "../../base/usage/allowance-meters.tsx";
import { openDashboardPage } from "../../base/web-pages.ts";
import { SubscriptionRow } from "../account/subscription-row.tsx";
import { WalletRow } from "../account/wallet-row.tsx";
import { actionEntry } from "../rows/action-row.tsx";
import { entryTexts, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "usage",
  // Without an account the wallet and limits entries stay in the list with a null node, and an
  // admin gets no wallet row either. The wallet description is replaced only when subscriptionInfo
  // finds something; otherwise the spread adds nothing and the text from entryTexts stands.
  entries: ({ account }) => [
    {
      id: "usage-subscription",
      ...entryTexts("settings.usage.subscription"),
      node: <SubscriptionRow />,
    },
    {
      id: "usage-wallet",
      ...entryTexts("settings.usage.wallet"),
      ...(subscriptionInfo(account) && { description: translate("settings.usage.wallet.descSubscribed") }),
      node: account && !account.isAdmin ? <WalletRow account={account} /> : null,
    },
    {
      id: "api-limits",
      ...entryTexts("settings.api.limits"),
      node: account ? <AllowanceMeters account={account} scope="api" /> : null,
    },
    actionEntry(
      "usage-details",
      "settings.usage.details",
      <Button onClick={() => void openDashboardPage("usage")}>
        {translate("settings.usage.details.web")} ↗
      </Button>,
    ),
  ],
};

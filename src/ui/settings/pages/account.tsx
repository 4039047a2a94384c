/*
 * Defines the "account" page with its four cards: the account, its plan, signing in with another
 * account and signing out. The entries are the same whatever the settings hold, since no facts are
 * read here; what depends on the account is left to the cards.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { AccountCard } from "../account/account-card.tsx";
import { OtherAccount } from "../account/other-account.tsx";
import { PlanCard } from "../account/plan-card.tsx";
import { SignOutRow } from "../account/sign-out-row.tsx";
import { entryTexts, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "account",
  entries() {
    // Used twice below, as the entry's title and description and as the props of OtherAccount, so
    // that both carry the same wording.
    const otherAccount = {
      title: translate("settings.connection.browser.switchTitle"),
      description: translate("settings.connection.browser.switchDesc"),
    };
    return [
      {
        id: "account",
        ...entryTexts("settings.connection.account"),
        isSelfTitled: true,
        node: <AccountCard />,
      },
      {
        id: "plan",
        title: translate("settings.account.plan.title"),
        keywords: translate("settings.account.plan.keywords"),
        isSelfTitled: true,
        node: <PlanCard />,
      },
      {
        id: "browser-sign-in",
        ...otherAccount,
        keywords: translate("settings.connection.browser.keywords"),
        isSelfTitled: true,
        node: <OtherAccount {...otherAccount} />,
      },
      {
        id: "sign-out",
        title: translate("settings.connection.signOut.title"),
        description: translate("settings.connection.signOut.shortDesc"),
        keywords: translate("settings.connection.signOut.keywords"),
        isSelfTitled: true,
        node: <SignOutRow />,
      },
    ];
  },
};

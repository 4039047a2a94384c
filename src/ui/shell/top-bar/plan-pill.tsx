/*
 * Condenses the account's allowances into one pill that opens the usage settings. One headline
 * allowance is picked first; it decides the colour through its alert level, and the label, value
 * and icon through describeHeadline. The tooltip lists all allowances, built by describeAccount.
 * Both helpers receive the same money formatter, so amounts follow the user's preferences
 * throughout.
 */
import type { Account, Allowance } from "../../../shared/account/account.ts";
import {
  allowanceName,
  allowanceUsage,
  type Money,
  resetText,
} from "../../../shared/account/allowance-texts.ts";
import { allowanceAlertLevel, isWalletAllowance, walletMatters } from "../../../shared/account/allowances.ts";
import { billingModeText } from "../../../shared/account/billing-text.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import { headlineAllowance } from "../../../shared/account/plan.ts";
import { formatCount } from "../../../shared/texts/numbers.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { ClockIcon, WalletIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreferences } from "../../base/state/preferences.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./top-bar.module.css";

/** What the account can still pay for, by the allowance that ends first. */
export function PlanPill() {
  const { t } = useLocale();
  const { openSettings } = useWorkbench();
  const account = useWorkbenchState((state) => state.account);
  const preferences = usePreferences();
  if (!account) return null;
  const { budgetWarnPercent: warnPercent, lowBalanceUsd } = preferences;
  // Binds the preferences once, so that the helpers below need only an amount.
  const money: Money = (amount) => formatMoney(amount, preferences, "wallet");
  const headline = headlineAllowance(account, warnPercent);
  // Without a headline the level is "ok", which adds no class; "warn" and "full" each add their
  // own.
  const level = headline
    ? allowanceAlertLevel(headline, {
        warnPercent,
        lowBalanceUsd,
        walletMatters: walletMatters(account),
      })
    : "ok";
  const { label, value, isWallet } = describeHeadline(account, headline, money);
  const Icon = isWallet ? WalletIcon : ClockIcon;
  return (
    <button
      type="button"
      className={joinClasses(
        styles.pill,
        styles.plan,
        level === "warn" && styles.warning,
        level === "full" && styles.danger,
      )}
      aria-label={t("panel.allowance.pillAria", { label, value })}
      title={describeAccount(account, money)}
      onClick={() => openSettings("usage")}
    >
      <Icon size={13} />
      <span className={styles.planLabel}>{label}</span> {value}
    </button>
  );
}

/**
 * The order of the checks matters: unlimited billing wins over whatever allowances the account
 * has, and the wallet also stands in when there is no headline at all.
 */
function describeHeadline(account: Account, headline: Allowance | null, money: Money) {
  if (account.billingMode === "unlimited") {
    return {
      label: translate("panel.allowance.planLabel"),
      value: translate("panel.allowance.unlimited"),
      isWallet: false,
    };
  }
  if (!headline || isWalletAllowance(headline)) {
    // Only a missing remainder falls back to the account's balance; a remainder of 0 is kept and
    // shown as zero.
    const balance = headline?.remaining ?? account.balanceUsd;
    return { label: translate("panel.allowance.walletLabel"), value: money(balance), isWallet: true };
  }
  const { kind, used, limit } = headline;
  // Amounts of money and percentages have their own wording. Other kinds are plain counts, so 12
  // used of 50 reads "12 / 50", and a missing number counts as 0.
  const isAmount = kind === "usd" || kind === "percent";
  return {
    label: allowanceName(headline),
    value: isAmount
      ? allowanceUsage(headline, money)
      : `${formatCount(used ?? 0)} / ${formatCount(limit ?? 0)}`,
    isWallet: false,
  };
}

/** Who pays, and all allowances, a line each. */
function describeAccount(account: Account, money: Money): string {
  // Read once, so that all reset times in the tooltip are measured from the same moment.
  const now = Date.now();
  // A wallet has only its balance to tell. The others give their usage, and the reset time where
  // resetText returns one.
  const describe = (allowance: Allowance) => {
    if (isWalletAllowance(allowance)) return money(allowance.remaining ?? account.balanceUsd);
    const usage = allowanceUsage(allowance, money);
    const reset = resetText(allowance.resetsAt, now);
    return reset ? translate("panel.allowance.usageWithReset", { usage, reset }) : usage;
  };
  // The filter drops an empty billing text, which would otherwise leave a blank first line. The
  // line breaks make one title string of several lines.
  return [
    billingModeText(account),
    ...account.allowances.map((allowance) => `${allowanceName(allowance)}: ${describe(allowance)}`),
    translate("panel.allowance.clickForDetails"),
  ]
    .filter(Boolean)
    .join("\n");
}

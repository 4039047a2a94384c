import type { Account, Allowance } from "../../../shared/account/account.ts";
import {
  allowanceName,
  allowanceUsage,
  formatAmount,
  type Money,
  resetText,
} from "../../../shared/account/allowance-texts.ts";
import {
  type AllowanceLevel,
  allowanceAlertLevel,
  allowanceRatio,
  isWalletAllowance,
  walletMatters,
} from "../../../shared/account/allowances.ts";
import { billingModeText } from "../../../shared/account/billing-text.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import { formatCount } from "../../../shared/texts/numbers.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { joinClasses } from "../join-classes.ts";
import { useLocale } from "../state/locale.tsx";
import { usePreferences } from "../state/preferences.ts";
import { Meter } from "./meter.tsx";
import { type AllowanceScope, shownAllowances } from "./shown-allowances.ts";
import styles from "./usage.module.css";

export interface AllowanceMetersProps {
  readonly account: Account;
  /** All of them, when absent. */
  readonly scope?: AllowanceScope;
  /** Says first who pays for requests. */
  readonly hasBillingText?: boolean;
}

/** What the account may still use, one row for each allowance. */
export function AllowanceMeters({ account, scope, hasBillingText }: AllowanceMetersProps) {
  const { t } = useLocale();
  const preferences = usePreferences();
  const money: Money = (amount) => formatMoney(amount, preferences, "wallet");
  const shown = shownAllowances(account, scope);
  const thresholds = {
    warnPercent: preferences.budgetWarnPercent,
    lowBalanceUsd: preferences.lowBalanceUsd,
    walletMatters: walletMatters(account),
  };
  return (
    <div className={styles.meters}>
      {hasBillingText && <p className={styles.note}>{billingModeText(account)}</p>}
      {shown.length === 0 && scope === "api" && (
        <p className={styles.note}>{t("panel.allowance.noRequestLimits")}</p>
      )}
      {shown.length === 0 && scope !== "api" && account.billingMode !== "unlimited" && (
        <div className={styles.meter}>
          <Head name={t("panel.usage.walletBalance")} value={money(account.balanceUsd)} />
          <p className={styles.note}>{t("panel.allowance.gatewayNoAllowances")}</p>
        </div>
      )}
      {shown.map((allowance) => {
        const level = allowanceAlertLevel(allowance, thresholds);
        const { limit, used, remaining } = allowance;
        const name = allowanceName(allowance);
        const value = isWalletAllowance(allowance)
          ? remaining === null
            ? "—"
            : money(remaining)
          : allowanceUsage(allowance, money);
        return (
          <div key={allowance.id} className={styles.meter}>
            <Head name={name} value={value} />
            {allowanceRatio(allowance) !== null && (
              <Meter label={name} value={used ?? 0} max={limit ?? 0} level={level} />
            )}
            <p className={joinClasses(styles.note, styles[level])}>
              {noteOf(allowance, level, thresholds.walletMatters, money)}
            </p>
          </div>
        );
      })}
    </div>
  );
}

function Head({ name, value }: { readonly name: string; readonly value: string }) {
  return (
    <div className={styles.head}>
      <span>{name}</span>
      <span className={styles.value}>{value}</span>
    </div>
  );
}

function noteOf(allowance: Allowance, level: AllowanceLevel, isWalletPaying: boolean, money: Money): string {
  if (isWalletAllowance(allowance)) {
    if (level === "full") return translate("panel.allowance.balanceDepleted");
    if (level === "warn") return translate("panel.allowance.balanceLow");
    return translate(`panel.allowance.${isWalletPaying ? "balanceAvailable" : "usedAfterQuota"}`);
  }
  const { kind, used, remaining, resetsAt, enforcement } = allowance;
  if (used === null || remaining === null) return translate("panel.allowance.usageUnavailable");
  // The row's head names the unit of a count already.
  const left =
    kind === "usd" || kind === "percent" ? formatAmount(remaining, kind, money) : formatCount(remaining);
  const reset = resetText(resetsAt, Date.now());
  const text = reset
    ? translate("panel.allowance.remainingWithReset", { remaining: left, reset })
    : translate("panel.allowance.remainingOnly", { remaining: left });
  return enforcement === "overflow_to_wallet" ? text + translate("panel.allowance.overflowSuffix") : text;
}

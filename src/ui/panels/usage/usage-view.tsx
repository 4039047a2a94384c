/*
 * Shows the wallet balance and plan, what the current task has used in tokens and money, and the
 * prices of that task's model. `UsageView` picks the thread, its model and the billing kind from
 * the host state and passes them to the cards, while `WalletCard` reads the account fields itself.
 * Without a thread, a note replaces the task card. Amounts are formatted with the user's
 * preferences, so the cards subscribe to those too.
 */
import type { Account } from "../../../shared/account/account.ts";
import type { Model } from "../../../shared/account/models.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import { planDisplayName } from "../../../shared/account/plan.ts";
import { formatLocaleNumber } from "../../../shared/texts/numbers.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { Button } from "../../base/controls/button.tsx";
import { ExternalLinkIcon, WalletIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreferences } from "../../base/state/preferences.ts";
import { useStore } from "../../base/state/store.ts";
import { openDashboardPage } from "../../base/web-pages.ts";
import details from "../details/details.module.css";
import { RefreshButton } from "../details/folder-tab.tsx";
import type { PanelHost } from "../panel.ts";
import { BudgetMeter } from "./budget-meter.tsx";
import { StatPair, StatPairs } from "./stat-pairs.tsx";
import styles from "./usage.module.css";

/**
 * False while the account is still undefined, so the fee note stays away until an account with
 * exactly this policy is there.
 */
const isMetered = (account: Account | undefined) => account?.billingPolicy === "METERED_V1";

/** The wallet, and what the shown task has used of it. */
export function UsageView({ host }: { readonly host: PanelHost }) {
  const { t } = useLocale();
  const thread = useStore(host.state, (state) => state.thread);
  // Depends on the thread read just above. If the list holds no model with the task's id, the
  // result is undefined and the model card is left out, while the task's usage still shows.
  const model = useStore(host.state, ({ models }) => models.find(({ id }) => id === thread?.summary.modelId));
  const showsFeeNote = useStore(host.state, ({ account }) => isMetered(account));
  return (
    <div className={details.tab}>
      <WalletCard host={host} />
      {thread ? (
        <TaskUsage thread={thread} />
      ) : (
        <p className={details.note}>{t("panel.usage.emptyTaskUsage")}</p>
      )}
      {model && <ModelCard model={model} showsFeeNote={showsFeeNote} />}
    </div>
  );
}

/**
 * Loading, failure and refresh are independent here. Before an account arrives the balance reads
 * "…" and the plan row is missing; a refresh changes only the button, so the old balance stays
 * readable meanwhile.
 */
function WalletCard({ host }: { readonly host: PanelHost }) {
  const { t } = useLocale();
  const preferences = usePreferences();
  const account = useStore(host.state, (state) => state.account);
  const error = useStore(host.state, (state) => state.accountError);
  const isRefreshing = useStore(host.state, (state) => state.refreshingAccount);
  // An error takes precedence over this text. If a refresh fails while an account is still in the
  // state, the amount turns into "—" and the error appears at the bottom, but the plan row
  // remains.
  const balance = account ? formatMoney(account.balanceUsd, preferences, "wallet") : "…";
  return (
    <section className={details.card} aria-label={t("panel.usage.walletBalance")}>
      <div>
        <div className={details.row}>
          <WalletIcon size={14} />
          <h2 className={details.heading}>{t("panel.usage.walletBalance")}</h2>
          <RefreshButton
            label={t(isRefreshing ? "panel.usage.refreshingBalanceAria" : "panel.usage.refreshBalanceAria")}
            hint={t("panel.common.refresh")}
            isLoading={isRefreshing}
            onRefresh={host.refreshAccount}
          />
        </div>
        <div className={styles.balance}>{error ? "—" : balance}</div>
      </div>
      {account && (
        <div className={details.row}>
          <span className={joinClasses(details.note, details.fill)}>{describePlan(account)}</span>
          {!account.isAdmin && (
            <Button
              isSmall
              look="link"
              title={t("panel.usage.topUpTitle")}
              onClick={() => openDashboardPage("balance")}
            >
              {t("panel.usage.topUp")}
              <ExternalLinkIcon size={12} />
            </Button>
          )}
        </div>
      )}
      {error && (
        <p role="alert" className={details.error}>
          {error}
        </p>
      )}
    </section>
  );
}

function describePlan(account: Account): string {
  // Checked before the plan, so an administrator's text carries no plan name whatever the billing
  // policy is. The same flag hides the top-up button in `WalletCard`.
  if (account.isAdmin) return translate("panel.usage.adminAccount");
  const plan = planDisplayName(account);
  return translate(isMetered(account) ? "panel.usage.meteredPlan" : "panel.usage.namedPlan", { plan });
}

/**
 * The budget comes from the thread's summary and the counters from its usage. `estimatedCost` is
 * used twice, against the budget and in the grid, so both show the same figure.
 */
function TaskUsage({ thread: { summary, usage } }: { readonly thread: ThreadState }) {
  const { t } = useLocale();
  const preferences = usePreferences();
  // Usage without `unpricedRequests` counts as 0, which hides the note about unknown prices. With
  // a value of 2, the note appears and names 2 requests.
  const { inputTokens, outputTokens, cacheReadTokens, estimatedCost, unpricedRequests = 0 } = usage;
  return (
    <div className={details.card}>
      <BudgetMeter cost={estimatedCost} budget={summary.budgetUsd} />
      <StatPairs>
        <StatPair label={t("panel.usage.input")} value={formatLocaleNumber(inputTokens)} />
        <StatPair label={t("panel.usage.output")} value={formatLocaleNumber(outputTokens)} />
        <StatPair label={t("panel.usage.cached")} value={formatLocaleNumber(cacheReadTokens)} />
        <StatPair label={t("panel.usage.estimatedCost")} value={formatMoney(estimatedCost, preferences)} />
      </StatPairs>
      {unpricedRequests > 0 && (
        <p className={details.note} title={t("panel.usage.priceUnknownTitle")}>
          {t("panel.usage.priceUnknown", { count: unpricedRequests })}
        </p>
      )}
      <p className={details.note}>{t("panel.usage.estimateNote")}</p>
    </div>
  );
}

/**
 * `showsFeeNote` follows the account's billing and not the model, so the same model can show the
 * note for one account and not for another. The prices are already per million tokens and are
 * formatted without scaling.
 */
function ModelCard({ model, showsFeeNote }: { readonly model: Model; readonly showsFeeNote: boolean }) {
  const { t } = useLocale();
  const preferences = usePreferences();
  return (
    <section className={details.card} aria-label={model.name}>
      <div className={styles.model}>
        <h2 className={details.heading}>{model.name}</h2>
        <span className={details.note}>{model.provider}</span>
      </div>
      <div>
        <div>
          {t("panel.usage.inputPricePerMillion", { price: formatMoney(model.inputPerMillion, preferences) })}
        </div>
        <div>
          {t("panel.usage.outputPricePerMillion", {
            price: formatMoney(model.outputPerMillion, preferences),
          })}
        </div>
      </div>
      {showsFeeNote && <p className={details.note}>{t("panel.usage.serviceFeeNote")}</p>}
    </section>
  );
}

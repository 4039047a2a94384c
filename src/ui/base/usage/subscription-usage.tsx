import type { Account, Allowance } from "../../../shared/account/account.ts";
import { allowanceRatio } from "../../../shared/account/allowances.ts";
import { planDisplayName, subscriptionInfo, subscriptionPercentLeft } from "../../../shared/account/plan.ts";
import { formatCount, formatPercent } from "../../../shared/texts/numbers.ts";
import { formatDayMonth } from "../../../shared/texts/times.ts";
import { Button } from "../controls/button.tsx";
import { ImageIcon, SparkIcon } from "../controls/icons.tsx";
import { useLocale } from "../state/locale.tsx";
import { openDashboardPage } from "../web-pages.ts";
import { levelOfPercent, Meter } from "./meter.tsx";
import styles from "./usage.module.css";

export interface SubscriptionUsageProps {
  readonly account: Account;
  /** Without the way to the plan's page. */
  readonly isCompact?: boolean;
  /** Without a head, where the plan's name stands already. */
  readonly isBare?: boolean;
}

/** What is left of the subscription; renders nothing for accounts without one. */
export function SubscriptionUsage({ account, isCompact, isBare }: SubscriptionUsageProps) {
  const { t } = useLocale();
  const info = subscriptionInfo(account);
  if (!info) return null;
  const { usage, images, overflow, resetsAt } = info;
  const plan = planDisplayName(account);
  const left = subscriptionPercentLeft(info);
  return (
    <section aria-label={t("panel.subscription.aria", { plan })} className={styles.meters}>
      {!isBare && (
        <div className={styles.plan}>
          <SparkIcon size={15} />
          <div>
            <span className={styles.eyebrow}>{t("panel.subscription.eyebrow")}</span>
            <strong>{plan}</strong>
          </div>
          {!isCompact && (
            <Button isSmall onClick={() => void openDashboardPage("plans")}>
              {t("panel.subscription.manage")} ↗
            </Button>
          )}
        </div>
      )}
      {usage && (
        <div className={styles.meter}>
          <div className={styles.head}>
            <span>{t("panel.subscription.usage")}</span>
            <span className={styles.value}>{leftText(left)}</span>
          </div>
          {left === null ? (
            <p className={styles.note}>{t("panel.subscription.unavailable")}</p>
          ) : (
            <Meter
              label={t("panel.subscription.usage")}
              value={Math.round(100 - left)}
              level={levelOfPercent(100 - left)}
            />
          )}
        </div>
      )}
      {images && <Images images={images} />}
      <p className={styles.note}>
        {resetsAt !== null && `${t("panel.subscription.renews", { date: formatDayMonth(resetsAt) })} · `}
        {t(overflow ? "panel.subscription.afterOverflow" : "panel.subscription.afterPause")}
      </p>
    </section>
  );

  function leftText(percent: number | null): string {
    if (percent === null) return "—";
    if (percent <= 0) return t("panel.subscription.usedUp");
    return t("panel.subscription.left", { percent: formatPercent(percent) });
  }
}

function Images({ images }: { readonly images: Allowance }) {
  const { t } = useLocale();
  const { used, limit, remaining } = images;
  const ratio = allowanceRatio(images);
  return (
    <div className={styles.meter}>
      <div className={styles.head}>
        <span className={styles.withIcon}>
          <ImageIcon size={13} />
          {t("panel.subscription.images")}
        </span>
        <span className={styles.value}>
          {remaining === null
            ? "—"
            : t("panel.subscription.imagesLeft", { count: remaining, formatted: formatCount(remaining) })}
        </span>
      </div>
      {ratio !== null && (
        <Meter
          label={t("panel.subscription.images")}
          value={Math.round(ratio * 100)}
          level={levelOfPercent(ratio * 100)}
        />
      )}
      {used !== null && limit !== null && (
        <p className={styles.note}>
          {t("panel.subscription.imagesUsed", { used: formatCount(used), limit: formatCount(limit) })}
        </p>
      )}
    </div>
  );
}

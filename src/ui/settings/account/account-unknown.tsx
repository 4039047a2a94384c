import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { isAccountLoading, useSettings } from "../settings-context.ts";
import styles from "./account.module.css";

/** Shown in place of an account's figures while they load, or when they could not be read. */
export function AccountUnknown({ bars }: { readonly bars: 1 | 2 }) {
  const { t } = useLocale();
  const { account } = useSettings();
  if (!isAccountLoading(account)) return <Notice tone="error">{account.error}</Notice>;
  return (
    <div role="status" aria-label={t("settings.connection.account.checking")} className={styles.placeholder}>
      <span />
      <span />
      {bars === 2 && <span />}
    </div>
  );
}

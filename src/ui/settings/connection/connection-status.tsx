/*
 * Shows whether the gateway connection works as a dot, one sentence in a live status region and,
 * when an account is present, a smaller line for its connection mode. The address comes from the
 * saved setting, while account state and models come from the settings context.
 */
import { Dot } from "../../base/controls/marks.tsx";
import { hostOf } from "../../base/format/host-of.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { RefreshAccount } from "../account/refresh-account.tsx";
import { isAccountLoading, useSetting, useSettings } from "../settings-context.ts";
import styles from "./connection.module.css";

/** Whether the gateway answers, and who pays for it. */
export function ConnectionStatus() {
  const { t } = useLocale();
  const gatewayUrl = useSetting("gatewayUrl");
  const { account: state, models } = useSettings();
  const { account, error } = state;
  const isChecking = isAccountLoading(state);
  return (
    <div className={styles.status}>
      <Dot state={isChecking ? "running" : error ? "off" : "on"} />
      <div className={styles.lines}>
        <span role="status">{describe()}</span>
        {account && (
          <small>{t(`settings.api.status.${account.connectionMode === "byok" ? "byok" : "platform"}`)}</small>
        )}
      </div>
      <RefreshAccount />
    </div>
  );

  function describe(): string {
    // Checking comes before an error and an error before success, the same order as the dot's, so
    // text and dot agree.
    if (isChecking) return t("settings.connection.account.checking");
    if (error) return error;
    return t("settings.connection.account.connectedTo", { host: hostOf(gatewayUrl), count: models.length });
  }
}

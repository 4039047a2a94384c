import { IconButton } from "../../base/button.tsx";
import { RefreshIcon } from "../../base/icons.tsx";
import { useLocale } from "../../base/locale.tsx";
import { Spinner } from "../../base/spinner.tsx";
import { useSettings } from "../settings-context.ts";

export function RefreshAccount() {
  const { t } = useLocale();
  const { account, refreshAccount } = useSettings();
  const { isRefreshing } = account;
  return (
    <IconButton
      label={t(`settings.connection.account.${isRefreshing ? "refreshingAria" : "refreshAria"}`)}
      hint={t("settings.connection.account.refreshTitle")}
      aria-busy={isRefreshing}
      disabled={isRefreshing}
      onClick={refreshAccount}
    >
      {isRefreshing ? <Spinner size={13} /> : <RefreshIcon size={14} />}
    </IconButton>
  );
}

/*
 * An icon button that asks for fresh account figures. Label, icon and busy mark follow the shared
 * account state, so a refresh begun elsewhere shows here too.
 */
import { IconButton } from "../../base/controls/button.tsx";
import { RefreshIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useSettings } from "../settings-context.ts";

export function RefreshAccount() {
  const { t } = useLocale();
  const { account, refreshAccount } = useSettings();
  // `aria-disabled` does not stop clicks in the browser, so the click handler tests this flag
  // itself before it calls `refreshAccount`.
  const { isRefreshing } = account;
  return (
    <IconButton
      label={t(`settings.connection.account.${isRefreshing ? "refreshingAria" : "refreshAria"}`)}
      hint={t("settings.connection.account.refreshTitle")}
      aria-busy={isRefreshing}
      // Not `disabled`, which would take the keyboard focus away.
      aria-disabled={isRefreshing}
      onClick={() => !isRefreshing && refreshAccount()}
    >
      {isRefreshing ? <Spinner size={13} /> : <RefreshIcon size={14} />}
    </IconButton>
  );
}

/*
 * Asks the main process for a test notification; success adds nothing here, while an answer with
 * `ok: false` is shown as an error toast.
 */
import { useLocale } from "../../base/state/locale.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";

export function TestNotification() {
  const { t } = useLocale();
  const { toast } = useSettings();
  const send = async () => {
    const result = await window.orvane.testNotification();
    if (!result.ok) toast("error", result.error);
  };
  return <ActionButton action={send}>{t("settings.system.testNotify.send")}</ActionButton>;
}

/*
 * Offers one button that clears the browser data once the person has confirmed it. The main
 * process does the clearing, and its result decides whether a success or an error message appears.
 */
import { useLocale } from "../../base/state/locale.tsx";
import { Toolbar } from "../lists/list-page.tsx";
import { ConfirmButton } from "../rows/confirm-button.tsx";
import { useSettings } from "../settings-context.ts";

export function BrowserDataPanel() {
  const { t } = useLocale();
  const { toast } = useSettings();

  // Passed as `onConfirm`, so it runs only from the confirmation. No setting is involved, so
  // nothing is read again afterwards.
  const clear = async () => {
    const result = await window.orvane.browserClearData();
    if (result.ok) toast("ok", t("settings.security.browserData.clearedToast"));
    else toast("error", result.error);
  };

  return (
    <Toolbar intro={t("settings.security.browserData.summary")}>
      <ConfirmButton
        danger
        title={t("settings.security.browserData.confirmTitle")}
        paragraphs={[
          t("settings.security.browserData.confirmBody1"),
          t("settings.security.browserData.confirmBody2"),
        ]}
        confirmLabel={t("settings.security.browserData.confirmAction")}
        onConfirm={clear}
      >
        {t("settings.security.browserData.clear")}
      </ConfirmButton>
    </Toolbar>
  );
}

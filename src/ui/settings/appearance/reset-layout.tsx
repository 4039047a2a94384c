/*
 * A small button that restores the column widths through the settings context.
 */
import { Button } from "../../base/controls/button.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useSettings } from "../settings-context.ts";

/** Resets the window's columns to their default widths. */
export function ResetLayout() {
  const { t } = useLocale();
  const { toast, resetLayout } = useSettings();
  return (
    <Button
      isSmall
      onClick={() => {
        // The reset is called first, so the toast is not shown if it throws.
        resetLayout();
        toast("ok", t("settings.appearance.resetLayout.toast"));
      }}
    >
      {t("settings.appearance.resetLayout.button")}
    </Button>
  );
}

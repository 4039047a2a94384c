/*
 * A button that archives old items on demand and reports the outcome as a toast, with separate
 * texts for an error, for nothing to archive and for a count.
 */
import { useLocale } from "../../base/state/locale.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSetting, useSettings } from "../settings-context.ts";

export function ArchiveNow() {
  const { t } = useLocale();
  const { toast } = useSettings();
  // Zero days stands for switched off, and the button is then disabled.
  const isOff = useSetting("autoArchiveDays") === 0;

  const archive = async () => {
    const result = await window.orvane.archiveOldNow();
    if (!result.ok) toast("error", result.error);
    else if (result.archived === 0) toast("ok", t("settings.data.archiveNow.noneToast"));
    else toast("ok", t("settings.data.archiveNow.doneToast", { count: result.archived }));
  };

  return (
    <ActionButton disabled={isOff} action={archive}>
      {t("settings.data.archiveNow.button")}
    </ActionButton>
  );
}

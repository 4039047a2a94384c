import { useState } from "react";
import { DownloadIcon, UploadIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";

/** Export and import. An empty path in their results means that the file dialog was cancelled. */
export function SettingsTransfer() {
  const { t } = useLocale();
  const { toast, connectionChanged } = useSettings();
  const [isRunning, setIsRunning] = useState(false);

  const exportSettings = async () => {
    const result = await window.orvane.exportSettings();
    if (!result.ok) toast("error", result.error);
    else if (result.path) toast("ok", t("settings.data.transfer.exportedToast"));
  };

  const importSettings = async () => {
    const result = await window.orvane.importSettings();
    if (!result.ok) return toast("error", result.error);
    if (!result.path) return;
    const { settings, applied, projects, profiles } = result;
    connectionChanged(settings);
    toast("ok", t("settings.data.transfer.importedToast", { applied, projects, profiles }));
  };

  const exclusively = (action: () => Promise<void>) => () => {
    setIsRunning(true);
    return action().finally(() => setIsRunning(false));
  };

  return (
    <>
      <ActionButton
        icon={<DownloadIcon size={13} />}
        disabled={isRunning}
        action={exclusively(exportSettings)}
      >
        {t("settings.data.transfer.export")}
      </ActionButton>
      <ActionButton icon={<UploadIcon size={13} />} disabled={isRunning} action={exclusively(importSettings)}>
        {t("settings.data.transfer.import")}
      </ActionButton>
    </>
  );
}

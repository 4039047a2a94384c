/*
 * Asks before the speech model is downloaded, naming its size and the shortest recording that
 * works. Size and model follow the current preference, and the choice goes back through the two
 * callbacks. The initial focus is marked on the cancel button, so that a hasty Enter doesn't start
 * a large download.
 */
import { useId } from "react";
import { dictationModels, minRecordingMs } from "../../../../shared/system/dictation.ts";
import { Button } from "../../../base/controls/button.tsx";
import dialogStyles from "../../../base/controls/dialogs.module.css";
import { Modal, ModalActions } from "../../../base/controls/modal.tsx";
import { useLocale } from "../../../base/state/locale.tsx";
import { usePreference } from "../../../base/state/preferences.ts";

export function DownloadConsent({ onAccept, onCancel }: { onAccept(): void; onCancel(): void }) {
  const { t, bcp47 } = useLocale();
  const bodyId = useId();
  // Counts in decimal megabytes: 250,400,000 bytes would read "250 MB".
  const size = `${Math.round(dictationModels[usePreference("dictationModel")].bytes / 1_000_000)} MB`;
  // Keeps fractions in the reader's notation: 1,500 ms would be "1.5" in English and "1,5" in
  // German.
  const seconds = (minRecordingMs / 1000).toLocaleString(bcp47);
  return (
    <Modal title={t("panel.dictation.consentTitle")} bodyId={bodyId} onCancel={onCancel}>
      <div id={bodyId} className={dialogStyles.body}>
        <p>{t("panel.dictation.consentBody", { size })}</p>
        <p>{t("panel.dictation.consentMinimum", { seconds })}</p>
      </div>
      <ModalActions>
        <Button data-autofocus="" onClick={onCancel}>
          {t("wb.common.cancel")}
        </Button>
        <Button look="primary" onClick={onAccept}>
          {t("panel.dictation.download", { size })}
        </Button>
      </ModalActions>
    </Modal>
  );
}

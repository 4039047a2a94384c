/*
 * Shows the message that a dictation ended with, next to a button that dismisses it. Most messages
 * close by themselves after `shownMs`; "micDenied" stays until dismissed, because the user has
 * something to do about it and may get a button to the microphone settings.
 */
import { useEffect } from "react";
import { detectPlatform } from "../../../../shared/system/platform.ts";
import { Button, IconButton } from "../../../base/controls/button.tsx";
import { CloseIcon } from "../../../base/controls/icons.tsx";
import { useLocale } from "../../../base/state/locale.tsx";
import styles from "./dictation.module.css";
import type { DictationMessage } from "./dictation.ts";

const shownMs = 7_000;

export function DictationPopup({
  message,
  onClose,
}: {
  readonly message: DictationMessage;
  onClose(): void;
}) {
  const { t } = useLocale();
  const needsAction = message === "micDenied";
  // The timer belongs to one `onClose`: a caller that passes a new function on each render
  // restarts the seven seconds each time. The cleanup keeps a popup that is already gone from
  // calling `onClose` later.
  useEffect(() => {
    if (needsAction) return undefined;
    const timer = setTimeout(onClose, shownMs);
    return () => clearTimeout(timer);
  }, [needsAction, onClose]);
  return (
    <div role="status" className={styles.popup}>
      <div className={styles.popupText}>
        {t(`panel.dictation.${message}`)}
        {/* Linux has no settings page for it. */}
        {needsAction && detectPlatform() !== "linux" && (
          <Button isSmall onClick={() => void window.orvane.dictationOpenMicSettings()}>
            {t("panel.dictation.openSettings")}
          </Button>
        )}
      </div>
      <IconButton isSmall label={t("panel.dictation.dismiss")} onClick={onClose}>
        <CloseIcon size={12} />
      </IconButton>
    </div>
  );
}

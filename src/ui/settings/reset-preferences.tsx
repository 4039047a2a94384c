/*
 * Puts the preferences back to their defaults after a confirmation. The button only opens the
 * dialog; confirming saves the whole set of defaults in one call, under a status key of its own.
 * The status under that key then disables the button during the save and picks the message beside
 * it.
 */
import { useState } from "react";
import { defaultPreferences } from "../../shared/settings/preferences.ts";
import { Button } from "../base/controls/button.tsx";
import { ConfirmDialog } from "../base/controls/confirm-dialog.tsx";
import { UndoIcon } from "../base/controls/icons.tsx";
import { useLocale } from "../base/state/locale.tsx";
import { useEdits, useSettings } from "./settings-context.ts";
import styles from "./settings-dialog.module.css";

/**
 * Setting rows save under their preference's key, so this must differ from all of those, or a
 * row's status would show up here.
 */
const statusKey = "all";

/** Resets every preference and shows the outcome. */
export function ResetPreferences() {
  const { t } = useLocale();
  const { save } = useSettings();
  const status = useEdits(({ statuses }) => statuses[statusKey]);
  const [isAsking, setIsAsking] = useState(false);
  return (
    <div className={styles.reset}>
      <Button
        look="quiet"
        isSmall
        icon={<UndoIcon size={13} />}
        disabled={status === "saving"}
        onClick={() => setIsAsking(true)}
      >
        {t("settings.resetAll.button")}
      </Button>
      <span role="status" className={status === "error" ? styles.failed : undefined}>
        {status === "saved" && t("settings.resetAll.done")}
        {status === "error" && t("settings.resetAll.failed")}
      </span>
      {isAsking && (
        <ConfirmDialog
          title={t("settings.resetAll.confirmTitle")}
          confirmLabel={t("settings.resetAll.confirmButton")}
          body={
            <>
              <p>{t("settings.resetAll.confirmBody1")}</p>
              <p>{t("settings.resetAll.confirmBody2")}</p>
            </>
          }
          onCancel={() => setIsAsking(false)}
          onConfirm={async () => {
            // Awaited so that the dialog stays open while the save runs.
            await save(statusKey, defaultPreferences);
            setIsAsking(false);
          }}
        />
      )}
    </div>
  );
}

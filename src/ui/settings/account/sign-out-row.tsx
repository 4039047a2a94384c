/*
 * Signs the user out after a confirmation. The row's button only opens the dialog; confirming it
 * asks the main process, whose answer carries the new settings and what became of the key. A toast
 * reports the outcome, and `connectionChanged` receives the settings.
 */
import { useState } from "react";
import { Button } from "../../base/controls/button.tsx";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { ActionRow } from "../rows/action-row.tsx";
import { useSetting, useSettings } from "../settings-context.ts";

/**
 * Looked up by the `revoke` value of the answer. In all three cases the call itself succeeded;
 * "kept" and "failed" are merely told in a warning tone.
 */
const outcomes = {
  revoked: { tone: "ok", text: "settings.connection.signOut.toast" },
  kept: { tone: "warn", text: "wb.account.keyKept" },
  failed: { tone: "warn", text: "wb.account.revokeFailed" },
} as const;

export function SignOutRow() {
  const { t } = useLocale();
  const { connectionChanged, toast } = useSettings();
  // Without a key the button is disabled, so the dialog cannot be opened from here.
  const hasKey = useSetting("hasKey");
  const [isAsking, setIsAsking] = useState(false);

  const signOut = async () => {
    try {
      const { settings, revoke } = await window.orvane.signOut();
      setIsAsking(false);
      toast(outcomes[revoke].tone, t(outcomes[revoke].text));
      connectionChanged(settings);
    } catch {
      // When the call rejects, the line that closes the dialog is never reached. It stays open,
      // and confirming again repeats the attempt.
      toast("error", t("wb.account.signOutFailed"));
    }
  };

  return (
    <>
      <ActionRow
        title={t("settings.connection.signOut.title")}
        description={t("settings.connection.signOut.desc")}
        action={
          <Button look="tinted" disabled={!hasKey} onClick={() => setIsAsking(true)}>
            {t("settings.connection.signOut.button")}
          </Button>
        }
      />
      {isAsking && (
        <ConfirmDialog
          danger
          title={t("settings.connection.signOut.dialogTitle")}
          confirmLabel={t("settings.connection.signOut.button")}
          body={
            <>
              <p>{t("settings.connection.signOut.body1")}</p>
              <p>{t("settings.connection.signOut.body2")}</p>
            </>
          }
          onCancel={() => setIsAsking(false)}
          onConfirm={signOut}
        />
      )}
    </>
  );
}

/*
 * Offers a browser sign-in for another account and follows its progress. It keeps no state of its
 * own: the shared connection store says whether an attempt is pending or a save is running, and
 * the buttons act on that same form. The outcome appears through `ConnectionMessage`.
 */
import { Button } from "../../base/controls/button.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { ConnectionMessage } from "../connection/connection-message.tsx";
import { ActionRow } from "../rows/action-row.tsx";
import { useSettings } from "../settings-context.ts";
import styles from "./account.module.css";

/** Signs another person in on this computer. */
export function OtherAccount(words: { readonly title: string; readonly description: string }) {
  const { t } = useLocale();
  const { connection } = useSettings();
  // Cancelling sets `waitingFor` to null before the main process has replied, so the switch button
  // comes back at once.
  const isWaiting = useStore(connection.store, ({ waitingFor }) => waitingFor !== null);
  // A running save blocks the button, because `signIn` sets `saving` back to "idle" and would hide
  // that save's progress.
  const isSaving = useStore(connection.store, ({ saving }) => saving === "saving");
  return (
    <div className={styles.stack}>
      <ActionRow
        {...words}
        action={
          isWaiting ? (
            <>
              <Button look="primary" isBusy aria-busy disabled>
                {t("settings.connection.browser.waiting")}
              </Button>
              <Button onClick={connection.cancelSignIn}>{t("settings.connection.browser.cancel")}</Button>
            </>
          ) : (
            <Button disabled={isSaving} onClick={() => void connection.signIn(false)}>
              {t("settings.connection.browser.switchButton")}
            </Button>
          )
        }
      />
      {isWaiting && (
        <p role="status" className={styles.hint}>
          {t("settings.connection.browser.waitingHint")}
        </p>
      )}
      <ConnectionMessage />
    </div>
  );
}

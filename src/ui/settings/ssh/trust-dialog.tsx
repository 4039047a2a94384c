/*
 * Asks whether to trust a host's key and lists its fingerprints for comparison. It only displays:
 * both answers go to the callbacks of the parent.
 */
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./trust-dialog.module.css";
import type { UnknownHostKey } from "./use-connection-tests.ts";

export interface TrustDialogProps extends UnknownHostKey {
  onTrust(): Promise<void>;
  onCancel(): void;
}

/**
 * The list is fixed to left-to-right, so that fingerprints read the same in a right-to-left
 * language. Each one is its own key and so must be unique.
 */
export function TrustDialog({
  connection: { name, host },
  fingerprints,
  onTrust,
  onCancel,
}: TrustDialogProps) {
  const { t } = useLocale();
  return (
    <ConfirmDialog
      title={t("settings.ssh.trustTitle", { name })}
      confirmLabel={t("settings.ssh.trustConfirm")}
      body={
        <>
          <p>{t("settings.ssh.trustBody", { host })}</p>
          <ul dir="ltr" className={`${styles.fingerprints} selectable`}>
            {fingerprints.map((fingerprint) => (
              <li key={fingerprint}>{fingerprint}</li>
            ))}
          </ul>
          <p>{t("settings.ssh.trustNote")}</p>
        </>
      }
      onConfirm={onTrust}
      onCancel={onCancel}
    />
  );
}

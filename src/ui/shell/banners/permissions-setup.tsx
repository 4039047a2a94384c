/*
 * Shows a dialog that lists the operating system's permissions and lets the person ask for them
 * one by one. The workbench settings decide whether it is due, and finishing saves a preference
 * that ends this. The dialog itself holds the last known status, which is read on opening, read
 * again when the window gets focus, and replaced by the answer to each request.
 */
import { useEffect, useState } from "react";
import {
  missingPermissions,
  type OsPermissionStatus,
  type PermissionKind,
  permissionKinds,
} from "../../../shared/system/permissions.ts";
import { Button } from "../../base/controls/button.tsx";
import { CheckIcon } from "../../base/controls/icons.tsx";
import { Modal, ModalActions } from "../../base/controls/modal.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./permissions-setup.module.css";

/** Once, after the first connection: what the operating system has to allow is asked for together. */
export function PermissionsSetup() {
  const { orvane, startup } = useWorkbench();
  // Settings that have not arrived yet give undefined, which is not true, so nothing shows before
  // a key is known to exist.
  const isDue = useWorkbenchState(
    ({ settings }) => settings?.hasKey === true && !settings.permissionsSetupDone,
  );
  if (!isDue) return null;
  // The dialog has no closed state of its own: it goes away once the applied settings say that the
  // setup is done. If saving fails, it stays open.
  const finish = async () =>
    startup.applySettings(await orvane.setPreferences({ permissionsSetupDone: true }));
  return <PermissionsDialog onDone={finish} />;
}

function PermissionsDialog({ onDone }: { onDone(): void }) {
  const { t } = useLocale();
  const { orvane } = useWorkbench();
  // Undefined until the first answer arrives; the dialog draws nothing until then.
  const [status, setStatus] = useState<OsPermissionStatus>();
  const [asking, setAsking] = useState<PermissionKind>();

  useEffect(() => {
    // An answer can arrive after the dialog has gone. This flag drops it, as removing the listener
    // does not stop a read that is under way.
    let isOver = false;
    const read = async () => {
      const answer = await orvane.permissionSetupStatus();
      if (!isOver) setStatus(answer);
    };
    void read();
    // The person comes back from the system's own settings.
    window.addEventListener("focus", read);
    return () => {
      isOver = true;
      window.removeEventListener("focus", read);
    };
  }, [orvane]);

  // One request runs at a time: while a kind is set here, the buttons of all kinds are disabled.
  // Clearing it in the finally block makes them usable again even when the request fails.
  const ask = async (kind: PermissionKind) => {
    setAsking(kind);
    try {
      setStatus(await orvane.requestPermission(kind));
    } finally {
      setAsking(undefined);
    }
  };

  // Systems that ask for nothing have nothing to set up.
  if (!status?.supported) return null;
  return (
    <Modal title={t("wb.permissionsSetup.title")} className={styles.dialog}>
      <p className={styles.text}>{t("wb.permissionsSetup.intro")}</p>
      <ul className={styles.kinds}>
        {permissionKinds.map((kind) => {
          // A granted kind gets a check mark instead of a button. A denied one gets an explanation
          // and a button that speaks of the settings, yet that button makes the same request as
          // "allow".
          const state = status[kind];
          return (
            <li key={kind}>
              <div>
                <strong>{t(`wb.permissionsSetup.${kind}.title`)}</strong>
                <small>{t(`wb.permissionsSetup.${kind}.why`)}</small>
                {state === "denied" && (
                  <small className={styles.denied}>{t(`wb.permissionsSetup.${kind}.denied`)}</small>
                )}
              </div>
              {state === "granted" ? (
                <span className={styles.granted}>
                  <CheckIcon size={13} />
                  {t("wb.permissionsSetup.granted")}
                </span>
              ) : (
                <Button
                  isSmall
                  isBusy={asking === kind}
                  disabled={asking !== undefined}
                  onClick={() => ask(kind)}
                >
                  {t(`wb.permissionsSetup.${state === "denied" ? "openSettings" : "allow"}`)}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
      {status.helper && <p className={styles.text}>{t("wb.permissionsSetup.helperNote")}</p>}
      <p className={styles.text}>{t("wb.permissionsSetup.later")}</p>
      <ModalActions>
        <Button look="primary" data-autofocus="" onClick={onDone}>
          {t(`wb.permissionsSetup.${missingPermissions(status).length === 0 ? "done" : "skip"}`)}
        </Button>
      </ModalActions>
    </Modal>
  );
}

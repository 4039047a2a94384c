/*
 * Asks for confirmation before the conversation gets full access, and lists what that access
 * reaches. A flag in the workbench store opens the dialog, and closing it only resets that flag.
 * The mode changes solely through the confirming button, so cancelling leaves it as it was.
 */
import { useId } from "react";
import { Button } from "../../base/controls/button.tsx";
import {
  AlertIcon,
  FolderIcon,
  GlobeIcon,
  ShieldCheckIcon,
  TerminalIcon,
} from "../../base/controls/icons.tsx";
import { Modal, ModalActions } from "../../base/controls/modal.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./dialogs.module.css";

/**
 * The title also serves as the key of its list item, so no two entries may share one. The const
 * assertion keeps the text keys as literal types, where they would otherwise widen to plain
 * strings.
 */
const reaches = [
  { Icon: FolderIcon, title: "wb.app.fullAccess.filesTitle", text: "wb.app.fullAccess.filesDesc" },
  { Icon: TerminalIcon, title: "wb.app.fullAccess.commandsTitle", text: "wb.app.fullAccess.commandsDesc" },
  { Icon: GlobeIcon, title: "wb.app.fullAccess.webTitle", text: "wb.app.fullAccess.webDesc" },
] as const;

export function FullAccessDialog() {
  const { t } = useLocale();
  const { store, conversation } = useWorkbench();
  const isOpen = useWorkbenchState((state) => state.fullAccessDialog);
  // Joins the dialog to the element that holds its explanation: the same id goes to the modal and
  // to the body.
  const bodyId = useId();
  if (!isOpen) return null;
  // Shared by the cancel button, the modal's own cancelling and the confirming button.
  const close = () => store.set({ fullAccessDialog: false });
  return (
    <Modal
      role="alertdialog"
      title={t("wb.app.fullAccessTitle")}
      icon={<AlertIcon size={20} />}
      bodyId={bodyId}
      className={styles.fullAccess}
      onCancel={close}
    >
      <div id={bodyId} className={styles.text}>
        <p>{t("wb.app.fullAccess.lead")}</p>
        <ul className={styles.reaches}>
          {reaches.map(({ Icon, title, text }) => (
            <li key={title}>
              <Icon size={18} />
              <strong>{t(title)}</strong>
              <small>{t(text)}</small>
            </li>
          ))}
        </ul>
        <p>{t("wb.app.fullAccess.risk")}</p>
        <p className={styles.protected}>
          <ShieldCheckIcon size={14} />
          {t("wb.app.fullAccess.protected")}
        </p>
        <details>
          <summary>{t("wb.app.fullAccess.details")}</summary>
          <p>{t("wb.app.fullAccess.undo")}</p>
          <p>{t("wb.app.fullAccess.macPermission")}</p>
        </details>
      </div>
      <ModalActions>
        <Button data-autofocus="" onClick={close}>
          {t("wb.common.cancel")}
        </Button>
        <Button
          look="tinted"
          icon={<AlertIcon size={14} />}
          onClick={() => {
            // The dialog closes first and does not wait for the change of mode, so a slow or
            // failed change does not keep it open.
            close();
            void conversation.changeMode("full", true);
          }}
        >
          {t("wb.app.enableFullAccess")}
        </Button>
      </ModalActions>
    </Modal>
  );
}

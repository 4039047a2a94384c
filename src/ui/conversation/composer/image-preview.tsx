/*
 * Shows one attached image large in a modal, with its name as both the title and the alternative
 * text. The close button and the modal's own cancelling both end in `onClose`; the caller has to
 * stop rendering the preview then, since it keeps no open state itself.
 */
import { IconButton } from "../../base/controls/button.tsx";
import { CloseIcon } from "../../base/controls/icons.tsx";
import { Modal } from "../../base/controls/modal.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./image-preview.module.css";

export interface ImagePreviewProps {
  readonly name: string;
  readonly source: string;
  onClose(): void;
}

export function ImagePreview({ name, source, onClose }: ImagePreviewProps) {
  const { t } = useLocale();
  return (
    <Modal title={name} className={styles.dialog} onCancel={onClose}>
      <IconButton
        data-autofocus=""
        className={styles.close}
        label={t("panel.composer.closePreviewAria")}
        onClick={onClose}
      >
        <CloseIcon />
      </IconButton>
      <img className={styles.image} src={source} alt={name} />
    </Modal>
  );
}

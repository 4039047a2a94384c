import { useState } from "react";
import { IconButton } from "../../base/controls/button.tsx";
import { CloseIcon, FileIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { AttachmentIcon, attachmentKindLabel, formatFileSize } from "../attachment-kind.tsx";
import styles from "./attachment-strip.module.css";
import type { ComposerAttachment } from "./attachments.ts";
import { ImagePreview } from "./image-preview.tsx";

export interface AttachmentStripProps {
  readonly items: readonly ComposerAttachment[];
  /** Mentioned in the text, and removed there. */
  readonly files: readonly string[];
  onRemove(id: string): void;
}

/** What goes along with the message. */
export function AttachmentStrip({ items, files, onRemove }: AttachmentStripProps) {
  const { t } = useLocale();
  const [preview, setPreview] = useState<ComposerAttachment>();
  if (items.length === 0 && files.length === 0) return null;
  return (
    <div className={styles.strip}>
      {items.map((item) => {
        const { id, kind, name, bytes, dataUrl, path } = item;
        const size = formatFileSize(bytes);
        return (
          <div key={id} className={dataUrl ? styles.picture : styles.chip} title={dataUrl ? undefined : path}>
            {dataUrl ? (
              <button
                type="button"
                className={styles.thumbnail}
                title={t("panel.composer.imagePreviewTitle", { name, size })}
                onClick={() => setPreview(item)}
              >
                <img src={dataUrl} alt={name} />
              </button>
            ) : (
              <>
                <AttachmentIcon kind={kind} />
                <span className={styles.texts}>
                  <OneLine kind="name">{name}</OneLine>
                  <span className={styles.size}>{`${attachmentKindLabel(kind)} · ${size}`}</span>
                </span>
              </>
            )}
            <IconButton
              isSmall
              className={styles.remove}
              label={t("panel.composer.removeAttachmentAria", { name })}
              hint={t("panel.composer.remove")}
              onClick={() => onRemove(id)}
            >
              <CloseIcon size={11} />
            </IconButton>
          </div>
        );
      })}
      {files.map((path) => (
        <span key={path} className={styles.file} title={path}>
          <FileIcon size={13} />
          <OneLine kind="name">{path.slice(path.lastIndexOf("/") + 1)}</OneLine>
        </span>
      ))}
      {preview?.dataUrl && (
        <ImagePreview name={preview.name} source={preview.dataUrl} onClose={() => setPreview(undefined)} />
      )}
    </div>
  );
}

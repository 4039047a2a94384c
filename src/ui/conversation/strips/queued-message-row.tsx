/*
 * Draws a queued message in its two forms: a row with its buttons, and an editor that takes the
 * place of the row. The row holds no state and reports each press to its parent, which decides
 * what is busy and which form is shown. The editor mirrors what is typed into the draft store
 * under a key made from the message's id, so the text outlives the component and is read back when
 * the editor is mounted again.
 */
import { type KeyboardEvent, useState } from "react";
import type { QueuedMessage } from "../../../shared/threads/queue.ts";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { CloseIcon, PencilIcon, PlayIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { changeDraft, correctionDraftKey, forgetDraft, readDraft } from "../composer/drafts.ts";
import { caretToEnd } from "./caret-to-end.ts";
import { MoveButtons } from "./move-buttons.tsx";
import styles from "./queued-messages-bar.module.css";

export interface QueuedMessageRowProps {
  readonly message: QueuedMessage;
  readonly index: number;
  readonly total: number;
  readonly running: boolean;
  /** An operation on this message is in progress. */
  readonly isBusy: boolean;
  /** An operation on any message of the queue is in progress. */
  readonly isOff: boolean;
  onEdit(): void;
  onSendNow(): void;
  onMove(offset: 1 | -1): void;
  onRemove(): void;
}

export function QueuedMessageRow(props: QueuedMessageRowProps) {
  const { message, index, total, running, isBusy, isOff, onEdit, onSendNow, onMove, onRemove } = props;
  const { t } = useLocale();
  const { prompt, images = [], files = [], paths = [] } = message;
  // Two images, one file and no paths are shown as 3; a message with nothing attached gets no
  // count.
  const attachments = images.length + files.length + paths.length;
  return (
    <li className={styles.message}>
      <span className={styles.position}>{index + 1}.</span>
      <OneLine kind="name" className={styles.prompt} title={prompt}>
        {prompt}
      </OneLine>
      {attachments > 0 && (
        <span className={styles.attachments}>{t("panel.queue.attachments", { count: attachments })}</span>
      )}
      <span className={styles.buttons}>
        <MoveButtons
          index={index}
          total={total}
          upLabel={t("panel.queue.moveUp")}
          downLabel={t("panel.queue.moveDown")}
          isOff={isOff}
          onMove={onMove}
        />
        <Button
          isSmall
          look="quiet"
          icon={<PlayIcon size={12} />}
          title={t(running ? "panel.queue.steerNowTitle" : "panel.queue.sendNowTitle")}
          isBusy={isBusy}
          disabled={isOff}
          onClick={onSendNow}
        >
          {t(running ? "panel.composer.steer" : "panel.queue.sendNow")}
        </Button>
        <IconButton
          isSmall
          label={t("panel.queue.editAria")}
          hint={t("panel.queue.edit")}
          disabled={isOff}
          onClick={onEdit}
        >
          <PencilIcon size={13} />
        </IconButton>
        <IconButton
          isSmall
          label={t("panel.queue.removeFromQueueAria")}
          hint={t("panel.composer.remove")}
          disabled={isOff}
          onClick={onRemove}
        >
          <CloseIcon size={13} />
        </IconButton>
      </span>
    </li>
  );
}

/**
 * Bounds for the height of the editor, which grows with the line breaks in the text: 1 line gives
 * 2 rows, 4 give 4, and 9 give 6. Long lines that wrap are not counted.
 */
const fewestRows = 2;
const mostRows = 6;

export interface MessageEditorProps {
  readonly message: QueuedMessage;
  readonly isBusy: boolean;
  onSave(prompt: string): Promise<unknown>;
  onCancel(): void;
}

/** The new text is kept while another task is shown. */
export function MessageEditor({ message, isBusy, onSave, onCancel }: MessageEditorProps) {
  const { t } = useLocale();
  const draftKey = correctionDraftKey(message.id);
  // Runs once, when the editor is mounted. The flag decides and not the text, so a correction that
  // the person has emptied comes back empty and isn't replaced by the queued prompt.
  const [draft, setDraft] = useState(() => {
    const { isCorrection, text } = readDraft(draftKey);
    return isCorrection ? text : message.prompt;
  });
  // `prompt` is declared further down, which works because this runs on a press, after the render
  // has set it. What is sent is the trimmed text.
  const save = () => onSave(prompt);
  const cancel = () => {
    // The stored text goes before the parent closes the editor; otherwise the next editing of this
    // message would start with the text given up here.
    forgetDraft(draftKey);
    onCancel();
  };
  const prompt = draft.trim();
  // Guards both the button and the keyboard shortcut, so a blank text or a second save during a
  // running operation is stopped either way.
  const canSave = prompt !== "" && !isBusy;
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Escape") cancel();
    else if (event.key === "Enter" && (event.metaKey || event.ctrlKey)) canSave && void save();
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <li className={styles.editor}>
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the person has just asked to edit the message
        autoFocus
        value={draft}
        rows={Math.min(mostRows, Math.max(fewestRows, draft.split("\n").length))}
        aria-label={t("panel.queue.editAria")}
        onFocus={caretToEnd}
        onChange={({ currentTarget: { value } }) => {
          setDraft(value);
          // The state redraws the field, and the store is what the next mount reads, so each
          // change has to go to both.
          changeDraft(draftKey, { text: value, isCorrection: true });
        }}
        onKeyDown={onKeyDown}
      />
      <div className={styles.editorButtons}>
        <Button isSmall look="primary" isBusy={isBusy} disabled={!canSave} onClick={save}>
          {t("panel.queue.save")}
        </Button>
        <Button isSmall onClick={cancel}>
          {t("panel.queue.cancel")}
        </Button>
      </div>
    </li>
  );
}

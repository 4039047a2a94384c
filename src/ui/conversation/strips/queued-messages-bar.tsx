/*
 * Shows the queued messages of a task with what can be done to them, and an offer to undo the last
 * removal. The outer bar holds the offer and whether the strip is open; Queue holds which message
 * is busy and which was last opened or closed for editing; QueueActions resumes or clears the
 * whole queue. The messages come from the `queue` prop, and operations go out through the
 * callbacks by message id. Removing and clearing report what they took to the bar, whose undo
 * hands it to onRestore.
 */
import { useState } from "react";
import type { QueuedMessage } from "../../../shared/threads/queue.ts";
import { Button } from "../../base/controls/button.tsx";
import { ClockIcon, PlayIcon } from "../../base/controls/icons.tsx";
import { Pill } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { correctionDraftKey, forgetDraft } from "../composer/drafts.ts";
import { MessageEditor, QueuedMessageRow } from "./queued-message-row.tsx";
import styles from "./queued-messages-bar.module.css";
import { Strip, StripHead } from "./strip.tsx";
import { type RemovedMessages, useUndoOffer } from "./use-undo-offer.ts";

export interface QueuedMessagesBarProps {
  /** In sending order. */
  readonly queue: readonly QueuedMessage[];
  readonly running: boolean;
  readonly paused: boolean;
  /** The message is held back while the person edits it. */
  onEdit(queueId: string, isBeingEdited: boolean): Promise<unknown>;
  /** Ends the editing. Returns whether the new text was accepted. */
  onUpdate(queueId: string, prompt: string): Promise<boolean>;
  onRemove(queueId: string): Promise<unknown>;
  onSendNow(queueId: string): Promise<unknown>;
  onMove(queueId: string, offset: number): Promise<unknown>;
  /** Returns what was removed. */
  onClear(): Promise<readonly QueuedMessage[]>;
  /**
   * `index` is the place the messages were taken from: 0 after a clear, the row's own place after
   * a single removal. `paused` is the state before a clear, and false for a single message.
   */
  onRestore(messages: readonly QueuedMessage[], index: number, paused: boolean): Promise<unknown>;
  onResume(): Promise<unknown>;
}

/** The queued messages. The parent remounts it for each task. */
export function QueuedMessagesBar(props: QueuedMessagesBarProps) {
  const { queue, paused, onRestore } = props;
  const { t } = useLocale();
  const [isOpen, setIsOpen] = useState(true);
  const { offer, setOffer } = useUndoOffer();
  // The bar stays for the offer even when the queue is empty, or the removal of the last message
  // couldn't be undone.
  if (queue.length === 0 && !offer) return null;
  const undo = () => {
    if (!offer) return;
    setOffer(undefined);
    // The corrections come back before the messages do, because an editor reads its draft just
    // once, when it is mounted. A single removal has none to restore.
    offer.restoreCorrections?.();
    void onRestore(offer.messages, offer.index, offer.paused);
  };
  return (
    <Strip label={t("panel.queue.regionAria")} isStrong={paused && queue.length > 0}>
      {queue.length > 0 && (
        <Queue {...props} isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} onRemoved={setOffer} />
      )}
      {offer && (
        <div role="status" className={styles.offer}>
          <span>
            {offer.isAll
              ? t("panel.queue.clearedNote", { count: offer.messages.length })
              : t("panel.queue.removedNote")}
          </span>
          <Button look="link" onClick={undo}>
            {t("panel.queue.undo")}
          </Button>
        </div>
      )}
    </Strip>
  );
}

interface QueueProps extends QueuedMessagesBarProps {
  readonly isOpen: boolean;
  onToggle(): void;
  onRemoved(removed: RemovedMessages): void;
}

function Queue(props: QueueProps) {
  const { queue, running, paused, isOpen, onToggle, onRemoved } = props;
  const { t } = useLocale();
  // One id is enough: while it is set, it marks its own row as busy and turns the buttons of the
  // other rows off too.
  const [busyId, setBusyId] = useState<string>();
  /** What the person did last counts before the main process has taken note of it. */
  const [latest, setLatest] = useState<{ readonly id: string; readonly isBeingEdited: boolean }>();
  // The local note beats the message's own flag, but just for the message it names. After a
  // cancel, the row shows at once although the message still says that it is being edited.
  const isEdited = (message: QueuedMessage) =>
    (message.id === latest?.id ? latest : message).isBeingEdited === true;

  // The `finally` frees the rows when the action fails as well, and the failure still reaches the
  // caller. The comma in `<Answer,>` keeps the type parameter from being read as a JSX tag.
  const runFor = async <Answer,>(id: string, action: () => Promise<Answer>) => {
    setBusyId(id);
    try {
      return await action();
    } finally {
      setBusyId(undefined);
    }
  };
  const edit = (id: string, isBeingEdited: boolean) => {
    // Noted before the call, so the editor opens or closes without waiting for the answer.
    setLatest({ id, isBeingEdited });
    void props.onEdit(id, isBeingEdited);
  };
  const save = async (id: string, prompt: string) => {
    const isSaved = await runFor(id, () => props.onUpdate(id, prompt));
    // When the new text isn't accepted the note stays as it was, so the editor stays open with
    // what the person wrote.
    if (isSaved) setLatest({ id, isBeingEdited: false });
    return isSaved;
  };
  const remove = async (message: QueuedMessage, index: number) => {
    await runFor(message.id, () => props.onRemove(message.id));
    // Reached only when the removal went through, so a failed one makes no offer. `index` is from
    // before the removal, which is where the message has to go back to.
    onRemoved({ messages: [message], index, isAll: false, paused: false });
  };

  // The closed strip shows this one as the next to be sent; the queue is in sending order.
  const [first] = queue;
  return (
    <>
      <StripHead icon={ClockIcon} isOpen={isOpen} onToggle={onToggle} actions={<QueueActions {...props} />}>
        <strong>{t("panel.queue.heading", { count: queue.length })}</strong>
        {paused ? (
          <Pill tone="warning">{t("panel.queue.paused")}</Pill>
        ) : (
          <span className={styles.note}>
            {t(running ? "panel.queue.autoSendNote" : "panel.queue.readyNote")}
          </span>
        )}
      </StripHead>
      {isOpen ? (
        <ol className={styles.messages}>
          {queue.map((message, index) =>
            isEdited(message) ? (
              <MessageEditor
                key={message.id}
                message={message}
                isBusy={busyId === message.id}
                onSave={(prompt) => save(message.id, prompt)}
                onCancel={() => edit(message.id, false)}
              />
            ) : (
              <QueuedMessageRow
                key={message.id}
                message={message}
                index={index}
                total={queue.length}
                running={running}
                isBusy={busyId === message.id}
                isOff={busyId !== undefined}
                onEdit={() => edit(message.id, true)}
                onSendNow={() => runFor(message.id, () => props.onSendNow(message.id))}
                onMove={(offset) => runFor(message.id, () => props.onMove(message.id, offset))}
                onRemove={() => remove(message, index)}
              />
            ),
          )}
        </ol>
      ) : (
        <button type="button" className={styles.next} title={first?.prompt} onClick={onToggle}>
          <span>{t("panel.queue.next")}</span> <OneLine kind="name">{first?.prompt ?? ""}</OneLine>
        </button>
      )}
    </>
  );
}

function QueueActions({ queue, running, paused, onResume, onClear, onRemoved }: QueueProps) {
  const { t } = useLocale();
  const [isResuming, setIsResuming] = useState(false);
  // Clearing takes two presses. The question gives the focus to Cancel, so an Enter that follows
  // too quickly keeps the queue.
  const [isAsking, setIsAsking] = useState(false);

  const resume = async () => {
    setIsResuming(true);
    try {
      await onResume();
    } finally {
      setIsResuming(false);
    }
  };
  const clear = async () => {
    setIsAsking(false);
    // Each call gives back a function that restores the draft it dropped. They are collected for
    // the undo, since the cleared messages may have had corrections under way.
    const corrections = queue.map(({ id }) => forgetDraft(correctionDraftKey(id)));
    const restoreCorrections = () => {
      for (const restore of corrections) restore();
    };
    const messages = await onClear();
    // With nothing removed there is nothing to undo, so the drafts are put back right away.
    // Otherwise their restoring travels with the offer and waits for the person to press undo.
    if (messages.length > 0) onRemoved({ messages, index: 0, isAll: true, paused, restoreCorrections });
    else restoreCorrections();
  };

  return (
    <>
      {paused && (
        <Button
          isSmall
          look="primary"
          icon={<PlayIcon size={12} />}
          title={t(running ? "panel.queue.resumeRunningTitle" : "panel.queue.resumeTitle")}
          isBusy={isResuming}
          disabled={isResuming}
          onClick={resume}
        >
          {t(isResuming ? "panel.queue.resuming" : "panel.queue.resume")}
        </Button>
      )}
      {isAsking ? (
        <>
          <span className={styles.question}>{t("panel.queue.clearConfirm", { count: queue.length })}</span>
          <Button isSmall look="danger" onClick={clear}>
            {t("panel.queue.clear")}
          </Button>
          <Button autoFocus isSmall onClick={() => setIsAsking(false)}>
            {t("panel.queue.cancel")}
          </Button>
        </>
      ) : (
        <Button isSmall look="quiet" onClick={() => setIsAsking(true)}>
          {t("panel.queue.clearAll")}
        </Button>
      )}
    </>
  );
}

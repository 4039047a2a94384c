/*
 * Renders the input area: the notice about screen permission, the captured images, and the text
 * box with its buttons. The text lives in the chat's store and not in the component, so submit can
 * read it there and clear it after sending. While the followed task runs, the field and the
 * capture button are disabled, and a stop button takes the place of send.
 */
import { useEffect, useRef } from "react";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { ArrowUpIcon, CloseIcon, CropIcon, StopIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import runStyles from "../../conversation/composer/run-actions.module.css";
import type { QuickChatOperations } from "./quick-chat-operations.ts";
import { maxCaptures } from "./quick-chat-state.ts";
import styles from "./quick-composer.module.css";

export function QuickComposer({ chat }: { readonly chat: QuickChatOperations }) {
  const { t } = useLocale();
  const { store } = chat;
  const field = useRef<HTMLTextAreaElement>(null);
  const text = useStore(store, (state) => state.text);
  const isQuestion = useStore(store, (state) => state.mode === "question");
  const isRunning = useStore(store, (state) => state.threadState?.running === true);
  const isSending = useStore(store, (state) => state.sending);
  const hasModel = useStore(store, (state) => state.modelId !== undefined);
  // With maxCaptures at 4, three images still allow a capture and the fourth disables the button.
  // The limit is applied here, since chat.capture appends without counting.
  const isFull = useStore(store, (state) => state.images.length >= maxCaptures);

  // The box loses the focus while a run disables it.
  useEffect(() => {
    // A disabled field cannot take the focus, so nothing is subscribed during a run. When the run
    // ends the effect runs again, focuses the field and subscribes. The function it returns ends
    // the subscription before the next run or on unmounting.
    if (isRunning) return undefined;
    const focus = () => field.current?.focus();
    focus();
    return chat.onFocusRequest(focus);
  }, [chat, isRunning]);

  return (
    <>
      <ScreenPermission chat={chat} />
      <Captures chat={chat} />
      <div className={styles.box}>
        <textarea
          ref={field}
          rows={2}
          // The placeholder is in the interface's language.
          dir={text ? "auto" : undefined}
          className={styles.field}
          value={text}
          disabled={isRunning}
          aria-label={t("wb.quickChat.messageLabel")}
          placeholder={t(isQuestion ? "wb.quickChat.questionPlaceholder" : "wb.quickChat.taskPlaceholder")}
          onChange={({ currentTarget }) => store.set({ text: currentTarget.value })}
          onKeyDown={(event) => {
            // Shift+Enter keeps the textarea's own line break, and an Enter that confirms a
            // composition belongs to the input method.
            if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
            // Otherwise the textarea would also insert a line break.
            event.preventDefault();
            // Enter bypasses the disabled state of the send button, so submit checks for blank
            // text and a send under way itself, and a missing model ends as a message on the error
            // line.
            void chat.submit();
          }}
        />
        <IconButton
          label={t("wb.quickChat.captureRegion")}
          disabled={isRunning || isFull}
          onClick={chat.capture}
        >
          <CropIcon size={15} />
        </IconButton>
        {isRunning ? (
          <button
            type="button"
            className={runStyles.stop}
            aria-label={t("wb.quickChat.stop")}
            title={t("wb.quickChat.stop")}
            onClick={chat.stop}
          >
            <StopIcon size={14} />
          </button>
        ) : (
          <button
            type="button"
            className={runStyles.send}
            aria-label={t("wb.quickChat.send")}
            title={t("wb.quickChat.sendEnter")}
            disabled={!text.trim() || isSending || !hasModel}
            onClick={chat.submit}
          >
            {isSending ? <Spinner size={13} /> : <ArrowUpIcon size={16} />}
          </button>
        )}
      </div>
    </>
  );
}

function ScreenPermission({ chat }: { readonly chat: QuickChatOperations }) {
  const { t } = useLocale();
  // Set when a capture reports that the permission is needed. The next captured image clears it,
  // and so does the close button below.
  const isNeeded = useStore(chat.store, (state) => state.screenPermissionNeeded);
  if (!isNeeded) return null;
  return (
    <div role="alert" className={styles.permission}>
      <p>
        <strong>{t("wb.quickChat.screenPermTitle")}</strong> {t("wb.quickChat.screenPermBody")}
      </p>
      <Button isSmall onClick={chat.openScreenPermission}>
        {t("wb.quickChat.openPermission")}
      </Button>
      <IconButton
        isSmall
        label={t("wb.common.close")}
        onClick={() => chat.store.set({ screenPermissionNeeded: false })}
      >
        <CloseIcon size={12} />
      </IconButton>
    </div>
  );
}

function Captures({ chat }: { readonly chat: QuickChatOperations }) {
  const { t } = useLocale();
  // These images wait for the next message. A successful send removes the ones it included, while
  // one captured during the request stays for the message after it.
  const images = useStore(chat.store, (state) => state.images);
  if (images.length === 0) return null;
  return (
    <div className={styles.captures}>
      {images.map(({ id, name, dataUrl }) => (
        <div key={id} className={styles.capture}>
          <img src={dataUrl} alt={name} draggable={false} />
          <IconButton
            isSmall
            label={t("wb.quickChat.removeImageLabel", { name })}
            hint={t("wb.quickChat.remove")}
            onClick={() => chat.removeImage(id)}
          >
            <CloseIcon size={11} />
          </IconButton>
        </div>
      ))}
    </div>
  );
}

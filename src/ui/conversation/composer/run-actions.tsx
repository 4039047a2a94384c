/*
 * Chooses the buttons of a composer by whether a run is going on. During a run there is a stop
 * button, and text in the field adds two more that submit it as "queue" or "steer". Otherwise the
 * message can go out as "send", through the background callback or by voice. The draft itself
 * isn't passed in: the flags decide what is shown and what can be clicked, and the callbacks pass
 * the choice back to the parent. The only state held here is whether a stop is under way.
 */
import { useState } from "react";
import type { Delivery } from "../../../shared/threads/requests.ts";
import { Button } from "../../base/controls/button.tsx";
import { ArrowUpIcon, StopIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { DictationButton } from "./dictation/dictation-button.tsx";
import styles from "./run-actions.module.css";

export interface RunActionsProps {
  readonly running: boolean;
  readonly hasText: boolean;
  readonly hasAttachments: boolean;
  readonly isSending: boolean;
  readonly disabled: boolean;
  /**
   * Read only while nothing runs: queue and steer don't depend on it.
   */
  readonly hasModel: boolean;
  readonly isComparing: boolean;
  onSubmit(delivery: Delivery): void;
  readonly onSubmitBackground?: (() => void) | undefined;
  /** With it, an empty composer offers to send by voice. */
  readonly onSpoken?: ((text: string) => void) | undefined;
  onStop(): Promise<unknown>;
}

/** The buttons that send, or that steer and stop what runs. */
export function RunActions(props: RunActionsProps) {
  return props.running ? <RunningActions {...props} /> : <IdleActions {...props} />;
}

function RunningActions({ hasText, isSending, disabled, onSubmit, onStop }: RunActionsProps) {
  const { t } = useLocale();
  const [isStopping, setIsStopping] = useState(false);
  // The button is off until the promise settles, so a second click can't ask for another stop. The
  // finally block turns it on again even when onStop rejects, so that the person can retry.
  const stop = async () => {
    setIsStopping(true);
    try {
      await onStop();
    } finally {
      setIsStopping(false);
    }
  };
  // Holds back queue and steer only; the stop button stays usable while a message is being sent or
  // the composer is disabled.
  const isOff = isSending || disabled;
  const name = t(isStopping ? "panel.composer.stopping" : "panel.composer.stop");
  return (
    <>
      {hasText && (
        <>
          <Button
            isSmall
            look="quiet"
            title={t("panel.composer.queueTitle")}
            disabled={isOff}
            onClick={() => onSubmit("queue")}
          >
            {t("panel.composer.queue")}
          </Button>
          <Button
            isSmall
            look="primary"
            title={t("panel.composer.steerTitle")}
            disabled={isOff}
            onClick={() => onSubmit("steer")}
          >
            {t("panel.composer.steer")}
          </Button>
        </>
      )}
      <button
        type="button"
        className={styles.stop}
        aria-label={name}
        title={name}
        disabled={isStopping}
        onClick={stop}
      >
        {isStopping ? <Spinner size={13} /> : <StopIcon size={14} />}
      </button>
    </>
  );
}

function IdleActions({
  hasText,
  hasAttachments,
  isSending,
  disabled,
  hasModel,
  isComparing,
  onSubmit,
  onSubmitBackground,
  onSpoken,
}: RunActionsProps) {
  const { t } = useLocale();
  const name = isSending ? "sending" : isComparing ? "startCompare" : "send";
  // Attachments alone don't enable it: there must be text. A comparison goes without hasModel, so
  // text with hasModel false and isComparing true can still be sent.
  const send = (
    <button
      type="button"
      className={styles.send}
      aria-label={t(`panel.composer.${name}`)}
      title={t(isComparing ? "panel.composer.startCompareTitle" : "panel.composer.sendTitle")}
      disabled={!hasText || isSending || disabled || !(hasModel || isComparing)}
      onClick={() => onSubmit("send")}
    >
      {isSending ? <Spinner size={13} /> : <ArrowUpIcon size={16} />}
    </button>
  );
  // With onSpoken, the send button is handed over as the replacement once there is text, an
  // attachment, a sending message or a comparison; an empty idle composer passes false instead.
  return (
    <>
      {onSubmitBackground && hasText && !isComparing && (
        <Button
          isSmall
          look="quiet"
          title={t("panel.composer.backgroundTitle")}
          disabled={isSending || disabled || !hasModel}
          onClick={onSubmitBackground}
        >
          {t("panel.composer.background")}
        </Button>
      )}
      {onSpoken ? (
        <DictationButton
          variant="voice"
          disabled={disabled || !hasModel}
          onText={onSpoken}
          replacement={(hasText || hasAttachments || isSending || isComparing) && send}
        />
      ) : (
        send
      )}
    </>
  );
}

/*
 * Shows a notice of a thread either as a plain event, for the info tone, or as a card with
 * heading, hint and foldable details. For the card, noticeTexts splits the raw text, and the tone
 * then picks the role and the style. An error that can be continued also gets buttons that resume
 * the task, as it is or with a fallback model. These buttons share one running state, so that one
 * attempt blocks the other.
 */
import { type ReactNode, useState } from "react";
import type { NoticeItem } from "../../../shared/threads/thread-items.ts";
import { Button } from "../../base/controls/button.tsx";
import { DisclosureChevron } from "../../base/controls/disclosure-chevron.tsx";
import { AlertIcon, InfoIcon, PlayIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useConversationActions } from "../conversation-actions.ts";
import { useRememberedState } from "../remembered-state.ts";
import styles from "./notice-card.module.css";
import { noticeTexts } from "./notice-texts.ts";

export interface NoticeCardProps {
  readonly item: NoticeItem;
  /** Set on the last error of an idle task. */
  readonly canContinue: boolean;
  readonly fallback?: FallbackModel | undefined;
}

export interface FallbackModel {
  readonly name: string;
  /**
   * The button awaits this promise and stays busy until it settles.
   */
  run(): Promise<unknown>;
}

export function NoticeCard({ item, canContinue, fallback }: NoticeCardProps) {
  const { t } = useLocale();
  // Called before the early return for info notices, since React needs the same hooks in the same
  // order on each render.
  const [isOpen, setIsOpen] = useRememberedState(`notice ${item.id}`, false);
  if (item.tone === "info") {
    return (
      <div role="note" className={styles.event}>
        <InfoIcon size={13} />
        <span className="selectable" dir="auto">
          {item.text}
        </span>
      </div>
    );
  }
  const { heading, hint, details } = noticeTexts(item);
  // The alert role interrupts a screen reader, so it is kept for errors; other cards are announced
  // politely as a status.
  const isError = item.tone === "error";
  return (
    <div
      role={isError ? "alert" : "status"}
      className={joinClasses("selectable", styles.card, isError && styles.error)}
    >
      <AlertIcon size={16} className={styles.icon} />
      <div className={styles.texts}>
        <strong dir="auto">{heading}</strong>
        {hint && <p>{hint}</p>}
        {details && (
          <button
            type="button"
            className={styles.toggle}
            aria-expanded={isOpen}
            onClick={() => setIsOpen(!isOpen)}
          >
            <DisclosureChevron />
            {t("panel.thread.technicalDetails")}
          </button>
        )}
        {details && isOpen && <pre dir="auto">{details}</pre>}
        {isError && canContinue && <ContinueButtons fallback={fallback} />}
      </div>
    </div>
  );
}

function ContinueButtons({ fallback }: Pick<NoticeCardProps, "fallback">) {
  const { t } = useLocale();
  const { continueTask } = useConversationActions();
  // Names the button that was pressed, or is undefined when none is at work. Both buttons are
  // disabled while it is set, but only the named one looks busy.
  const [running, setRunning] = useState<"same" | "fallback">();
  const button = (kind: "same" | "fallback", run: () => Promise<unknown>, label: string, hint?: string) => (
    <Button
      isSmall
      icon={<PlayIcon size={12} />}
      isBusy={running === kind}
      disabled={running !== undefined}
      title={hint}
      onClick={async () => {
        setRunning(kind);
        try {
          await run();
        } finally {
          // Runs after a rejection too, so that the person can try again.
          setRunning(undefined);
        }
      }}
    >
      {running === kind ? t("panel.thread.sendingEllipsis") : label}
    </Button>
  );
  // The empty name is never shown: without a fallback, the button that uses it is not rendered.
  const model = fallback?.name ?? "";
  const buttons: ReactNode = (
    <>
      {button("same", continueTask, t("panel.thread.continue"))}
      {fallback &&
        button(
          "fallback",
          fallback.run,
          t("panel.thread.continueWithFallback", { model }),
          t("panel.thread.continueFallbackTitle", { model }),
        )}
    </>
  );
  return <div className={styles.buttons}>{buttons}</div>;
}

/*
 * Asks the person to take over the browser and sends back whether they finished. The takeover
 * supplies the reason and the task, while the answer needs an approval id, which is looked up in
 * the host's state. The given answer is remembered locally, so the buttons react at once and a
 * second click has no effect.
 */
import { useState } from "react";
import type { TakeoverRequest } from "../../../shared/system/browser.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import { AnswerButton } from "../../base/controls/answer-button.tsx";
import { Button } from "../../base/controls/button.tsx";
import { CheckIcon, HandIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import type { PanelHost } from "../panel.ts";
import styles from "./browser-view.module.css";

export function HandOverCard({
  host,
  takeover,
}: {
  readonly host: PanelHost;
  readonly takeover: TakeoverRequest;
}) {
  const { t } = useLocale();
  // Several tasks may be waiting; the card answers the one whose reason it shows.
  const approvalId = useStore(
    host.state,
    ({ approvals }) =>
      approvals.findLast(
        ({ toolName, threadId }) =>
          toolName === toolNames.requestUserTakeover && threadId === takeover.threadId,
      )?.approvalId,
  );
  // Stored with its approval id, so that an answer to one request does not count for the next.
  const [given, setGiven] = useState<{ readonly approvalId: string; readonly isDone: boolean }>();
  // After "done" for approval A this is true while A is listed, and stays true once A is gone and
  // no other has come. When approval B appears it is undefined again, and the buttons can be used.
  const isDone = approvalId === undefined || given?.approvalId === approvalId ? given?.isDone : undefined;
  // Without a matching approval there is nothing to answer, so both answer buttons are disabled.
  const canAnswer = approvalId !== undefined && isDone === undefined;
  const answer = (done: boolean) => {
    // Also assures the compiler that `approvalId` is defined below.
    if (!canAnswer) return;
    setGiven({ approvalId, isDone: done });
    void host.respondApproval(approvalId, done);
  };
  return (
    <div role="alert" className={styles.handOver}>
      <h2>
        <HandIcon size={15} />
        {t("panel.browser.yourTurn")}
      </h2>
      <p dir="auto">{takeover.reason || t("panel.thread.takeoverDefaultReason")}</p>
      <p className={styles.finePrint}>{t("panel.browser.takeoverNote")}</p>
      <div key={approvalId ?? given?.approvalId} className={styles.answers}>
        <AnswerButton
          look="primary"
          icon={<CheckIcon size={13} />}
          isBusy={isDone === true}
          disabled={!canAnswer}
          onClick={() => answer(true)}
        >
          {t(isDone === true ? "panel.browser.resumingEllipsis" : "panel.thread.doneContinue")}
        </AnswerButton>
        <AnswerButton disabled={!canAnswer} onClick={() => answer(false)}>
          {t(isDone === false ? "panel.thread.reported" : "panel.thread.cannotComplete")}
        </AnswerButton>
        <Button look="link" onClick={() => host.openThread(takeover.threadId)}>
          {t("panel.browser.goToTask")}
        </Button>
      </div>
    </div>
  );
}

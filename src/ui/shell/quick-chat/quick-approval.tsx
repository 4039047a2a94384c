/*
 * Shows one approval request with its heading, detail and reason, and lets the person approve it,
 * deny it or open its task in the main window. Answers go through chat.answer, whose answering
 * flag in the store disables both answer buttons until the reply has settled. Detail chooses how
 * the tool's input is drawn: a plan as Markdown, an edit as a patch, anything else as shortened
 * code text. A critical request switches icon, wording and button look to those of a deletion.
 */
import { isRecord } from "../../../shared/is-record.ts";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import { editTools, toolNames } from "../../../shared/threads/tool-names.ts";
import { AnswerButton } from "../../base/controls/answer-button.tsx";
import { Button } from "../../base/controls/button.tsx";
import { ShieldIcon, TrashIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { MarkdownView } from "../../conversation/markdown/markdown-view.tsx";
import { CutText } from "../../conversation/tools/cut-text.tsx";
import { PatchView } from "../../conversation/tools/patch-view.tsx";
import { showHiddenCharacters, showWithoutGaps } from "../../conversation/tools/show-hidden-characters.ts";
import { approvalDetail } from "./approval-detail.ts";
import styles from "./quick-approval.module.css";
import type { QuickChatOperations } from "./quick-chat-operations.ts";

/**
 * Both limits apply to the plain detail only; plans and patches are drawn without them.
 */
const shownCharacters = 240;
const shownLines = 3;

export function QuickApproval({
  chat,
  request,
}: {
  readonly chat: QuickChatOperations;
  readonly request: ApprovalRequest;
}) {
  const { t } = useLocale();
  const isAnswering = useStore(chat.store, (state) => state.answering);
  // Undefined until the thread's state has been fetched. The detail does not wait for it.
  const root = useStore(chat.store, (state) => state.threadState?.summary.projectPath);
  const { approvalId, threadId, toolName, reason, critical } = request;
  // The promise can be dropped, because chat.answer puts a failed reply on the error line itself.
  const answer = (approved: boolean) => void chat.answer(approvalId, approved);
  return (
    <section
      aria-label={t("panel.thread.approvalGroupAria")}
      className={joinClasses(styles.approval, critical && styles.critical)}
    >
      <p role="alert" className={styles.heading}>
        {critical ? <TrashIcon size={14} /> : <ShieldIcon size={14} />}
        {critical
          ? t("panel.thread.approval.criticalDelete")
          : t("wb.quickChat.approvalNeeded", { tool: showHiddenCharacters(toolName) })}
      </p>
      <div className={joinClasses("selectable", styles.body)}>
        <Detail request={request} root={root} />
        {reason && <p className={styles.reason}>{showHiddenCharacters(reason)}</p>}
      </div>
      <div className={styles.buttons}>
        <AnswerButton
          isSmall
          look={critical ? "danger" : "primary"}
          disabled={isAnswering}
          onClick={() => answer(true)}
        >
          {t(critical ? "panel.thread.confirmDelete" : "wb.quickChat.approveOnce")}
        </AnswerButton>
        <AnswerButton isSmall disabled={isAnswering} onClick={() => answer(false)}>
          {t(critical ? "panel.thread.keepFiles" : "wb.quickChat.denyOnce")}
        </AnswerButton>
        <Button isSmall look="quiet" onClick={() => chat.openInMain(threadId)}>
          {t("wb.quickChat.approveInMain")}
        </Button>
      </div>
    </section>
  );
}

function Detail({ request, root }: { readonly request: ApprovalRequest; readonly root: string | undefined }) {
  const { toolName, input } = request;
  // A plan that is not a string falls through to the general text below, so the person still sees
  // what the input holds.
  if (toolName === toolNames.proposePlan && isRecord(input) && typeof input.plan === "string") {
    return <MarkdownView text={input.plan} />;
  }
  const text = approvalDetail(request);
  if (editTools.has(toolName)) return <PatchView text={text} root={root} />;
  // An input without fields, such as {}, gives an empty text, and then only the heading and the
  // reason are shown.
  if (!text) return null;
  return (
    <div dir="ltr" className={styles.detail}>
      <CutText text={showWithoutGaps(text)} maxLines={shownLines} maxCharacters={shownCharacters}>
        {(shown) => <code>{shown}</code>}
      </CutText>
    </div>
  );
}

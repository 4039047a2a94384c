/*
 * Draws the followed thread as a short transcript of user texts, assistant replies and notices.
 * Message chooses the look by the item's kind and renders nothing for other kinds. Links in the
 * replies reach createOpenTarget through OpenTargetContext: a web address opens a browser window,
 * any other target opens the task in the main window.
 */
import { useMemo } from "react";
import type { NoticeItem, ThreadItem } from "../../../shared/threads/thread-items.ts";
import { Notice } from "../../base/controls/notice.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { MarkdownView } from "../../conversation/markdown/markdown-view.tsx";
import { isWebAddress, type OpenTarget, OpenTargetContext } from "../../conversation/markdown/open-target.ts";
import { classifyRunError } from "../../conversation/messages/run-errors.ts";
import styles from "./quick-chat.module.css";
import type { QuickChatOperations } from "./quick-chat-operations.ts";

/**
 * Translates a notice's tone into that of the Notice control; only warn has a different name
 * there.
 */
const noticeTones = { info: "info", warn: "warning", error: "error" } as const;

/** The conversation without its steps, which the main window shows. */
export function QuickMessages({ chat }: { readonly chat: QuickChatOperations }) {
  const { t } = useLocale();
  const thread = useStore(chat.store, (state) => state.threadState);
  // While an approval waits, the run depends on the person, so the working line is left out.
  const isAsking = useStore(chat.store, (state) => state.approvals.length > 0);
  // Keeps the context value the same object between renders; a new one each time would render all
  // its consumers again.
  const openTarget = useMemo(() => createOpenTarget(chat), [chat]);
  // A thread that has only items of other kinds would give a blank log, so it gets the same text
  // as no thread, even while it runs.
  if (!thread?.items.some(({ kind }) => kind === "user" || kind === "assistant" || kind === "notice")) {
    return <p className={styles.empty}>{t("wb.quickChat.emptyDescription")}</p>;
  }
  return (
    <div className={styles.scroller}>
      <div role="log" aria-busy={thread.running} className={joinClasses("selectable", styles.messages)}>
        <OpenTargetContext value={openTarget}>
          {thread.items.map((item) => (
            <Message key={item.id} item={item} />
          ))}
        </OpenTargetContext>
        {thread.running && !isAsking && (
          <p className={styles.working}>
            <Spinner size={12} />
            {t("wb.quickChat.working")}
          </p>
        )}
      </div>
    </div>
  );
}

function Message({ item }: { readonly item: ThreadItem }) {
  const { t } = useLocale();
  if (item.kind === "notice") return <Notice tone={noticeTones[item.tone]}>{noticeText(item)}</Notice>;
  if (item.kind === "user") {
    return (
      <p dir="auto" className={styles.question}>
        {item.text}
      </p>
    );
  }
  if (item.kind !== "assistant") return null;
  // A reply without text shows a placeholder while it streams and disappears if it ends empty.
  if (item.text) return <MarkdownView text={item.text} />;
  return item.streaming ? <p className={styles.working}>{t("wb.quickChat.preparingReply")}</p> : null;
}

/** An error is named as in the main window. What a local agent says explains itself. */
function noticeText({ text, tone, fromLocalAgent }: NoticeItem): string {
  if (tone !== "error" || fromLocalAgent) return text;
  const { title, hint } = classifyRunError(text);
  return hint ? `${title} ${hint}` : title;
}

/** This window may open no files, so a link to one leads to the task in the main window. */
function createOpenTarget(chat: QuickChatOperations): OpenTarget {
  // The thread's id is read at the click, so the memoised target opens the task followed at that
  // moment.
  const openNamed = (target: string) => {
    if (isWebAddress(target)) window.open(target, "_blank", "noreferrer");
    else chat.openInMain(chat.store.get().threadId);
  };
  return {
    openNamed,
    async open(target) {
      openNamed(target);
      return true;
    },
  };
}

/*
 * Assembles the quick-chat window. openQuickChat creates one chat object, starts it and passes it
 * down as a prop; the components read its store and call its operations, so they share a single
 * state. QuickChatRoot applies appearance and language from the loaded settings around QuickChat,
 * which stacks the header, pickers, messages, a waiting approval, the error line and the composer.
 */
import { useEffect } from "react";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { CloseIcon, ExternalLinkIcon, PlusIcon, SparkIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { useAppearance } from "../../base/state/appearance.ts";
import { LocaleProvider, useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { createShownTasks } from "../workbench/shown-tasks.ts";
import { QuickApproval } from "./quick-approval.tsx";
import styles from "./quick-chat.module.css";
import { createQuickChat, type QuickChatOperations } from "./quick-chat-operations.ts";
import { QuickComposer } from "./quick-composer.tsx";
import { QuickMessages } from "./quick-messages.tsx";
import { QuickPickers } from "./quick-pickers.tsx";

/** Starts the floating window for a quick question or a new task, and returns what it shows. */
export function openQuickChat() {
  const chat = createQuickChat(window.orvane, createShownTasks(navigator.locks));
  // Not awaited, so the window renders from the initial state at once and fills in when the
  // settings arrive. open puts a failed load on the error line itself.
  void chat.open();
  return <QuickChatRoot chat={chat} />;
}

function QuickChatRoot({ chat }: { readonly chat: QuickChatOperations }) {
  // Undefined until the first load is through, so appearance and language start without a choice
  // from the settings.
  const settings = useStore(chat.store, (state) => state.settings);
  useAppearance(settings);
  return (
    <LocaleProvider localeChoice={settings?.locale}>
      <QuickChat chat={chat} />
    </LocaleProvider>
  );
}

function QuickChat({ chat }: { readonly chat: QuickChatOperations }) {
  // Requests are shown one at a time. An answered one leaves the list and the next moves to the
  // front; the key on QuickApproval then remounts it, so no component state carries over.
  const approval = useStore(chat.store, (state) => state.approvals[0]);
  const error = useStore(chat.store, (state) => state.error);

  useEffect(() => {
    // Listens on the window, so Escape works wherever the focus is inside it. A control that uses
    // the key itself can call preventDefault to keep the window open.
    const onKeyDown = (event: KeyboardEvent) => {
      // A held key would show the window again, and during a composition Escape belongs to the input method.
      if (event.key !== "Escape" || event.defaultPrevented || event.repeat || event.isComposing) return;
      event.preventDefault();
      chat.hide();
    };
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [chat]);

  return (
    <main className={styles.window}>
      <Header chat={chat} />
      <QuickPickers chat={chat} />
      <QuickMessages chat={chat} />
      {approval && <QuickApproval key={approval.approvalId} chat={chat} request={approval} />}
      {error && <Notice tone="error">{error}</Notice>}
      <QuickComposer chat={chat} />
    </main>
  );
}

function Header({ chat }: { readonly chat: QuickChatOperations }) {
  const { t } = useLocale();
  // Set once a task has been started. Before that there is no conversation to leave, so the button
  // for a new one is absent, and the other button opens the main window without a task.
  const threadId = useStore(chat.store, (state) => state.threadId);
  return (
    <header className={styles.header}>
      <h1>
        <SparkIcon size={15} />
        {t("wb.quickChat.title")}
      </h1>
      {threadId && (
        <Button
          isSmall
          look="quiet"
          icon={<PlusIcon size={13} />}
          title={t("wb.quickChat.newTooltip")}
          onClick={chat.newConversation}
        >
          {t("wb.quickChat.newButton")}
        </Button>
      )}
      <Button
        isSmall
        look="quiet"
        icon={<ExternalLinkIcon size={13} />}
        title={t("wb.quickChat.openMainTooltip")}
        onClick={() => chat.openInMain(threadId)}
      >
        {t(threadId ? "wb.quickChat.openTaskInMain" : "wb.quickChat.mainWindow")}
      </Button>
      <IconButton
        isSmall
        label={t("wb.quickChat.closeLabel")}
        hint={t("wb.common.closeEsc")}
        onClick={chat.hide}
      >
        <CloseIcon size={13} />
      </IconButton>
    </header>
  );
}

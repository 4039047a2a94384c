/*
 * Shows one message that the person sent, with its attachments and notes, and below them either a
 * row of action buttons or a question that confirms a restore. The top component holds the switch
 * between those two, so asking for a restore unmounts the row and closing the question mounts it
 * again. The actions themselves come from the conversation's context and are called with the id of
 * the message. Which buttons appear depends on the age of the message, on whether it is the
 * newest, on a running agent and on a lost folder.
 */
import { type ReactNode, useContext, useState } from "react";
import { ruleModeLabel } from "../../../shared/settings/rule-mode-label.ts";
import type { UserItem } from "../../../shared/threads/thread-items.ts";
import { Button, IconButton } from "../../base/controls/button.tsx";
import {
  BranchIcon,
  FileIcon,
  ImageIcon,
  PencilIcon,
  RefreshIcon,
  UndoIcon,
} from "../../base/controls/icons.tsx";
import { Tag } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useClock } from "../../base/state/use-clock.ts";
import { AttachmentIcon, attachmentKindLabel, formatFileSize } from "../attachment-kind.tsx";
import { LostFolderContext, useConversationActions } from "../conversation-actions.ts";
import { CopyButton } from "../markdown/copy-button.tsx";
import { baseName } from "../tools/paths.ts";
import actionStyles from "./message-actions.module.css";
import { PinButton } from "./pin-button.tsx";
import { RelativeTime } from "./relative-time.tsx";
import styles from "./user-message.module.css";

/**
 * The age has to be strictly below this: a message of 59,999 ms can still be taken back, one of
 * exactly 60,000 ms can't.
 */
const undoSendWindowMs = 60_000;

export interface UserMessageProps {
  readonly item: UserItem;
  /**
   * While this is true, restoring isn't offered. Branching, editing and taking the message back
   * don't look at it.
   */
  readonly running: boolean;
  /** The newest message of the person. */
  readonly isLast: boolean;
}

export function UserMessage(props: UserMessageProps) {
  const { item } = props;
  const { t } = useLocale();
  const [isConfirming, setIsConfirming] = useState(false);
  // The default spares the check for undefined: a message without rules has an empty list and gets
  // no note.
  const { appliedRules = [], steered, pinned } = item;
  return (
    <article className={joinClasses("message", styles.message)}>
      <div className={joinClasses("selectable", styles.bubble, pinned && styles.pinned)} dir="auto">
        {item.text}
      </div>
      {steered && <Tag>{t("panel.thread.steeredTag")}</Tag>}
      {appliedRules.length > 0 && (
        <p className={styles.note}>
          {t("panel.thread.appliedRules", {
            rules: appliedRules.map(({ name, mode }) => `${name} (${ruleModeLabel(mode)})`).join(", "),
          })}
        </p>
      )}
      <Attachments item={item} />
      {isConfirming ? (
        <RestoreConfirmation item={item} onClose={() => setIsConfirming(false)} />
      ) : (
        <Actions {...props} onAskRestore={() => setIsConfirming(true)} />
      )}
    </article>
  );
}

/**
 * Three sources end up as one row of chips: images exist only as a number and share one chip,
 * attachments bring name, kind and size, and files are bare paths. With 3 images and 1 file there
 * are two chips.
 */
function Attachments({ item }: { readonly item: UserItem }) {
  const { t } = useLocale();
  const { images = 0, files = [], attachments = [] } = item;
  // Without this an ordinary text message would carry an empty container.
  if (images === 0 && files.length === 0 && attachments.length === 0) return null;
  return (
    <div className={styles.attachments}>
      {images > 0 && (
        <span className={styles.attachment}>
          <ImageIcon size={13} />
          {t("panel.thread.imageCount", { count: images })}
        </span>
      )}
      {attachments.map(({ name, kind, size }, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: the list of a sent message never changes
          key={index}
          className={styles.attachment}
          title={`${attachmentKindLabel(kind)} · ${formatFileSize(size)}`}
        >
          <AttachmentIcon kind={kind} size={13} />
          <OneLine kind="name">{name}</OneLine>
        </span>
      ))}
      {files.map((path) => (
        <span key={path} className={styles.attachment} title={path}>
          <FileIcon size={13} />
          <OneLine kind="name">{baseName(path)}</OneLine>
        </span>
      ))}
    </div>
  );
}

/**
 * Tells which button's call is under way. Restoring has no value here, because its button only
 * opens the question.
 */
type Action = "branch" | "unsend" | "edit";

function Actions(props: UserMessageProps & { readonly onAskRestore: () => void }) {
  const { item, running, onAskRestore } = props;
  const hasLostFolder = useContext(LostFolderContext);
  // A lost folder makes even the newest message count as an older one. That takes away undoing the
  // send, slows the clock and gives the edit button the hint about branching.
  const isLast = props.isLast && !hasLostFolder;
  const { branch, unsend, editMessage, pinMessage } = useConversationActions();
  const { id, at, text, checkpoint, pinned = false } = item;
  const { t } = useLocale();
  // The newest message needs the quicker clock because its undo button has to go away soon after
  // the window ends. The same interval goes to the relative time, so both follow one pace.
  const everyMs = isLast ? 5_000 : 30_000;
  const now = useClock(everyMs);
  const [action, setAction] = useState<Action>();
  // A message without a time can't be judged by age and so never offers this. For one sent at
  // 100,000, a clock value of 159,000 gives 59,000 and the button shows; at 161,000 it is gone.
  const canUnsend = isLast && at !== undefined && now - at < undoSendWindowMs;

  // A plain function that returns an element, not a component, so it can read `action` directly
  // and needs no props for it. All buttons made here share that one value: while one call runs
  // they are all disabled, and the one that was pressed shows the spinner in place of its icon.
  const actionButton = (
    kind: Action,
    run: (id: string) => Promise<unknown>,
    texts: { readonly label: string; readonly hint: string },
    icon: ReactNode,
  ) => (
    <IconButton
      isSmall
      {...texts}
      disabled={action !== undefined}
      onClick={async () => {
        // Set before the call, so that the buttons are already disabled while the promise is
        // pending.
        setAction(kind);
        try {
          await run(id);
        } finally {
          // Runs after a rejection too; otherwise the buttons would stay disabled for as long as
          // the row is mounted.
          setAction(undefined);
        }
      }}
    >
      {action === kind ? <Spinner size={12} /> : icon}
    </IconButton>
  );

  // Undoing the send and restoring share one place, and undoing comes first. Once the window has
  // passed, restoring takes over, provided that the message has a checkpoint, nothing is running
  // and the folder is there. If one of these is missing, the place stays empty.
  return (
    <div className={actionStyles.actions}>
      {at !== undefined && <RelativeTime at={at} everyMs={everyMs} />}
      {actionButton(
        "branch",
        branch,
        { label: t("panel.thread.branchHere"), hint: t("panel.thread.branchTitle") },
        <BranchIcon size={13} />,
      )}
      {canUnsend
        ? actionButton(
            "unsend",
            unsend,
            { label: t("panel.thread.undoSend"), hint: t("panel.thread.undoSendTitle") },
            <UndoIcon size={13} />,
          )
        : checkpoint &&
          !running &&
          !hasLostFolder && (
            <IconButton
              isSmall
              label={t("panel.thread.restoreHere")}
              hint={t("panel.thread.restoreTitle")}
              onClick={onAskRestore}
            >
              <RefreshIcon size={13} />
            </IconButton>
          )}
      {actionButton(
        "edit",
        editMessage,
        {
          label: t("panel.thread.editMessage"),
          hint: t(isLast ? "panel.thread.editMessageTitle" : "panel.thread.editMessageBranchTitle"),
        },
        <PencilIcon size={13} />,
      )}
      <PinButton isPinned={pinned} onPin={(isPinned) => pinMessage(id, isPinned)} />
      <CopyButton isIconOnly getText={() => text} />
    </div>
  );
}

function RestoreConfirmation({ item, onClose }: { readonly item: UserItem; readonly onClose: () => void }) {
  const { t } = useLocale();
  const { restoreTo } = useConversationActions();
  // Disables both buttons, so the question can't be cancelled or confirmed again halfway through a
  // restore.
  const [isRestoring, setIsRestoring] = useState(false);
  const restore = async () => {
    setIsRestoring(true);
    // Starts as false so that a rejected call counts as not restored when the `finally` block
    // reads it.
    let isRestored = false;
    try {
      isRestored = await restoreTo(item.id);
    } finally {
      setIsRestoring(false);
      // Only a restore that didn't happen closes the question from here and brings the action
      // buttons back. After a successful one `onClose` isn't called.
      if (!isRestored) onClose();
    }
  };
  // The focus starts on the cancel button, so pressing Enter at once backs out instead of
  // restoring.
  return (
    <div className={styles.confirmation}>
      <span>{t("panel.thread.restoreConfirmText")}</span>
      <Button isSmall look="danger" isBusy={isRestoring} disabled={isRestoring} onClick={restore}>
        {t(isRestoring ? "panel.thread.restoringEllipsis" : "panel.thread.restoreConfirmButton")}
      </Button>
      <Button autoFocus isSmall disabled={isRestoring} onClick={onClose}>
        {t("panel.queue.cancel")}
      </Button>
    </div>
  );
}

/*
 * Renders the row of actions that belongs to one message: copy, branch, pin, read aloud, and its
 * age. Branching and pinning go out through the conversation actions, and reading aloud goes
 * through the module state in speaking.ts. Only two flags live here, one for a branch in progress
 * and one for a voice that failed. The parent decides through props how the row is placed.
 */
import { useState } from "react";
import { IconButton } from "../../base/controls/button.tsx";
import { BranchIcon, SpeakerIcon, StopIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useConversationActions } from "../conversation-actions.ts";
import { CopyButton } from "../markdown/copy-button.tsx";
import styles from "./message-actions.module.css";
import { PinButton } from "./pin-button.tsx";
import { RelativeTime } from "./relative-time.tsx";
import { canSpeak, toggleSpeaking, useIsSpeaking } from "./speaking.ts";

export interface MessageToolbarProps {
  readonly id: string;
  readonly text: string;
  /**
   * Without a time the row leaves out the age. The check is against undefined, so 0 would still
   * count as a time.
   */
  readonly at?: number | undefined;
  readonly pinned?: boolean | undefined;
  readonly isAlwaysShown: boolean;
  /** Lies over the message instead of below it. */
  readonly isFloating: boolean;
  readonly canBranch: boolean;
}

export function MessageToolbar(props: MessageToolbarProps) {
  const { id, text, at, pinned = false, isAlwaysShown, isFloating, canBranch } = props;
  const { t } = useLocale();
  const { branch: branchAt, pinMessage } = useConversationActions();
  const [isBranching, setIsBranching] = useState(false);
  const [hasNoVoice, setHasNoVoice] = useState(false);
  // Comes from state that all messages of the window share, so this button turns back by itself
  // when another message begins to be read.
  const isSpeaking = useIsSpeaking(id);

  // The flag disables the button until branchAt settles, so a second click cannot ask for another
  // branch meanwhile.
  const branch = async () => {
    setIsBranching(true);
    try {
      await branchAt(id);
    } finally {
      // Runs after a rejection too; otherwise the button would stay disabled with its spinner.
      setIsBranching(false);
    }
  };

  return (
    <div
      className={joinClasses(
        styles.actions,
        isAlwaysShown && styles.alwaysShown,
        isFloating && styles.floating,
      )}
    >
      <CopyButton isIconOnly getText={() => text} />
      {canBranch && (
        <IconButton
          isSmall
          label={t("panel.thread.branchHere")}
          hint={t("panel.thread.branchTitle")}
          disabled={isBranching}
          onClick={branch}
        >
          {isBranching ? <Spinner size={12} /> : <BranchIcon size={13} />}
        </IconButton>
      )}
      <PinButton isPinned={pinned} onPin={(isPinned) => pinMessage(id, isPinned)} />
      {canSpeak() && (
        <IconButton
          isSmall
          label={t(isSpeaking ? "panel.thread.stopReading" : "panel.thread.readAloud")}
          aria-pressed={isSpeaking}
          onClick={() => toggleSpeaking(id, text, () => setHasNoVoice(true))}
        >
          {isSpeaking ? <StopIcon size={13} /> : <SpeakerIcon size={13} />}
        </IconButton>
      )}
      {hasNoVoice && (
        <span role="alert" className={styles.noVoice}>
          {t("panel.thread.noVoice")}
        </span>
      )}
      {at !== undefined && <RelativeTime at={at} />}
    </div>
  );
}

import { joinClasses } from "../../base/join-classes.ts";
import { MarkdownView } from "../markdown/markdown-view.tsx";
import { UndoOutputContext } from "../markdown/text-block.tsx";
import { UndoMovesControl } from "../tools/undo-moves-control.tsx";
import styles from "./assistant-message.module.css";
import { MessageToolbar, type MessageToolbarProps } from "./message-toolbar.tsx";
import { useRevealedText } from "./use-revealed-text.ts";

export interface AssistantMessageProps extends Omit<MessageToolbarProps, "isAlwaysShown" | "isFloating"> {
  readonly streaming: boolean;
  /** The last answer always shows its toolbar. */
  readonly isLast: boolean;
  /** Between steps: its toolbar takes no room from them. */
  readonly isRemark: boolean;
  /** The output of the tool call whose file moves this answer reports. */
  readonly undoOutput?: string | undefined;
}

/** A line that is one link to a file: there the undo chip stands beside the link. */
const fileLinkLine = /^ *\[[^\]]*\]\((?:file:\/\/|\/|~\/)[^)]*\) *$/m;

export function AssistantMessage(props: AssistantMessageProps) {
  const { streaming, isLast, isRemark, undoOutput, ...toolbar } = props;
  const { text, pinned } = toolbar;
  const { shownText, isRevealing } = useRevealedText(text, streaming);
  if (text.trim() === "") return null;
  const undo = isRevealing ? undefined : undoOutput;
  return (
    <article
      className={joinClasses(
        "message selectable",
        styles.message,
        isRemark && styles.remark,
        isRevealing && styles.streaming,
        pinned && styles.pinned,
      )}
    >
      <UndoOutputContext value={undo}>
        <MarkdownView text={shownText} />
      </UndoOutputContext>
      {undo && !fileLinkLine.test(text) && (
        <div className={styles.undo}>
          <UndoMovesControl output={undo} form="chip" />
        </div>
      )}
      {!isRevealing && <MessageToolbar {...toolbar} isAlwaysShown={isLast} isFloating={isRemark} />}
    </article>
  );
}

/*
 * Folds the agent's reasoning behind a button that tells whether it is still thinking. While
 * isLive is set, the label differs and shimmers, but the fold does not open or close by itself.
 * The text is rendered only while open, inside KeepSelection.
 */
import { DisclosureChevron } from "../../base/controls/disclosure-chevron.tsx";
import { SparkIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { KeepSelection } from "../markdown/keep-selection.tsx";
import { useRememberedState } from "../remembered-state.ts";
import styles from "./event-lines.module.css";

export interface ReasoningBlockProps {
  readonly id: string;
  readonly text: string;
  /** The agent thinks at this moment. */
  readonly isLive: boolean;
}

export function ReasoningBlock({ id, text, isLive }: ReasoningBlockProps) {
  const { t } = useLocale();
  const [isOpen, setIsOpen] = useRememberedState(`reasoning ${id}`, false);
  // Stands after the hooks, which React must see on each render, even while the text is still
  // empty or only white space.
  if (text.trim() === "") return null;
  return (
    <div>
      <button type="button" className={styles.head} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <SparkIcon size={14} />
        <span className={joinClasses(isLive && styles.shimmer)}>
          {t(isLive ? "panel.thread.thinking" : "panel.thread.thought")}
        </span>
        <DisclosureChevron className={styles.chevron} />
      </button>
      {isOpen && (
        <div className={joinClasses("selectable", styles.thought)}>
          <KeepSelection>{text}</KeepSelection>
        </div>
      )}
    </div>
  );
}

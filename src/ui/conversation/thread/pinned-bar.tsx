/*
 * Filters the pinned messages out of a conversation's items and shows each as a short button, in
 * conversation order. A click reports the message's id, and the owner does the scrolling.
 */
import type { AssistantItem, ThreadItem, UserItem } from "../../../shared/threads/thread-items.ts";
import { PinIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./thread-bars.module.css";

/**
 * Applied after runs of whitespace have become single spaces, so line breaks don't use up the 48
 * characters; the tooltip cuts the raw text.
 */
const chipLength = 48;
const titleLength = 300;

export interface PinnedBarProps {
  readonly items: readonly ThreadItem[];
  readonly onShow: (id: string) => void;
}

/** Leads back to the messages that the person has pinned. */
export function PinnedBar({ items, onShow }: PinnedBarProps) {
  const { t } = useLocale();
  const pinned = items.filter(
    (item): item is UserItem | AssistantItem =>
      (item.kind === "user" || item.kind === "assistant") && item.pinned === true,
  );
  // Without pins, no empty navigation landmark stays on the page.
  if (pinned.length === 0) return null;
  return (
    <nav className={styles.pinned} aria-label={t("panel.thread.pinnedTitle")}>
      <PinIcon size={13} />
      {pinned.map(({ id, text }) => (
        <button key={id} type="button" title={text.slice(0, titleLength)} onClick={() => onShow(id)}>
          <OneLine kind="name">{text.replace(/\s+/g, " ").slice(0, chipLength)}</OneLine>
        </button>
      ))}
    </nav>
  );
}

/*
 * Builds settings rows that end in an arbitrary action, either as a bare component or as a ready
 * page entry.
 */
import type { ReactNode } from "react";
import { entryTexts, type RowTexts, type SettingsEntry } from "../settings-page.ts";
import styles from "./rows.module.css";

/** A row with an action instead of a preference. */
export function actionEntry(id: string, texts: RowTexts, action: ReactNode): SettingsEntry {
  // Used twice: the entry carries the texts as data beside its node, and the row displays them.
  // Keywords in the spread have no effect on ActionRow, which does not read them.
  const words = entryTexts(texts);
  return { id, ...words, isSelfTitled: true, node: <ActionRow {...words} action={action} /> };
}

export interface ActionRowProps {
  readonly title: string;
  readonly description?: string;
  readonly action: ReactNode;
  readonly icon?: ReactNode;
  /** Fine print below the description. */
  readonly children?: ReactNode;
}

/**
 * Without a description no empty paragraph is drawn.
 */
export function ActionRow({ title, description, action, icon, children }: ActionRowProps) {
  return (
    <div className={styles.row}>
      <div className={styles.label}>
        <div className={styles.titleLine}>
          {icon}
          <span className={styles.title}>{title}</span>
        </div>
        {description && <p className={styles.description}>{description}</p>}
        {children}
      </div>
      <div className={styles.actions}>{action}</div>
    </div>
  );
}

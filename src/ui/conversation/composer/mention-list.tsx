/*
 * Draws the suggestions for a mention as a listbox, while the typing goes on in the field. The
 * options, the active index and the loading flag come from the mentions object, and the pointer
 * acts on it through setActive and pick, so the list keeps no state of its own. Without options a
 * status line takes the place of the rows.
 */
import { useEffect, useRef } from "react";
import { ChecklistIcon, FileIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./mention-list.module.css";
import type { Mentions } from "./use-mentions.ts";

/**
 * Exported so that a row can be named from outside by the same id: index 2 of the list "m" is
 * "m-2".
 */
export const mentionRowId = (listId: string, index: number): string => `${listId}-${index}`;

/** Stands above the field, which keeps the focus. */
export function MentionList({ id, mentions }: { readonly id: string; readonly mentions: Mentions }) {
  const { t } = useLocale();
  const { options, active, isLoading, setActive, pick } = mentions;
  const list = useRef<HTMLDivElement>(null);

  useEffect(() => {
    // The rows are the list's first children, in the order of the options, so the active index
    // also finds the element. "nearest" leaves a row alone that is already in view.
    list.current?.children[active]?.scrollIntoView({ block: "nearest" });
  }, [active]);

  return (
    <div
      ref={list}
      id={id}
      role="listbox"
      aria-label={t("panel.composer.mentionPopoverAria")}
      className={joinClasses("popover", styles.list)}
    >
      {options.map(({ kind, value, label, hint }, index) => (
        // biome-ignore lint/a11y/useFocusableInteractive: the field keeps the focus
        <div
          key={`${kind} ${value}`}
          id={mentionRowId(id, index)}
          role="option"
          aria-selected={index === active}
          className={joinClasses(styles.row, index === active && styles.active)}
          onPointerMove={() => index !== active && setActive(index)}
          onMouseDown={(event) => {
            // Otherwise the press would take the focus from the field. The pick happens here, on
            // the press, and doesn't wait for a click.
            event.preventDefault();
            pick(value);
          }}
        >
          {kind === "rule" ? <ChecklistIcon size={14} /> : <FileIcon size={14} />}
          <OneLine kind="name">{label}</OneLine>
          <OneLine kind="name" className={styles.hint}>
            {hint}
          </OneLine>
        </div>
      ))}
      {options.length === 0 && (
        <div role="status" className={styles.empty}>
          {isLoading && <Spinner size={12} />}
          {t(isLoading ? "panel.composer.loadingFiles" : "panel.composer.noMatchingFilesOrRules")}
        </div>
      )}
    </div>
  );
}

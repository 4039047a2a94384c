/*
 * Shows the prompts as a row of buttons that scrolls sideways, or a single add button when there
 * are none. Clicking a prompt hands its text to onRun, while the edit and add buttons open the
 * manager, which exists only while it is open and so starts from the current prompts each time.
 * The row measures itself when it scrolls, when its size changes and when the list changes. The
 * result decides which arrows and faded edges appear, and the arrows scroll the row, which leads
 * to the next measurement.
 */
import { useEffect, useRef, useState } from "react";
import { Button, IconButton } from "../../../base/controls/button.tsx";
import { ChevronRightIcon, PencilIcon, PlusIcon } from "../../../base/controls/icons.tsx";
import { OneLine } from "../../../base/controls/one-line.tsx";
import { isRightToLeft, scrollSideways } from "../../../base/controls/scroll-sideways.ts";
import { joinClasses } from "../../../base/join-classes.ts";
import { useLocale } from "../../../base/state/locale.tsx";
import { QuickPromptsManager } from "./quick-prompts-manager.tsx";
import styles from "./quick-prompts-strip.module.css";

export interface QuickPromptsStripProps {
  readonly prompts: readonly string[];
  readonly disabled: boolean;
  onRun(text: string): void;
  /** Returns whether the list was stored unchanged. */
  onSave(prompts: readonly string[]): Promise<boolean>;
}

/** Tasks that start with one click. */
export function QuickPromptsStrip({ prompts, disabled, onRun, onSave }: QuickPromptsStripProps) {
  const { t } = useLocale();
  const [isManaging, setIsManaging] = useState(false);
  // Shared by both buttons: the add button takes it whole, and the icon button uses the title as
  // its hint.
  const edit = { title: t("wb.quickPrompts.manageTooltip"), onClick: () => setIsManaging(true) };
  return (
    <div className={styles.strip}>
      {prompts.length > 0 ? (
        <>
          <PromptRow prompts={prompts} disabled={disabled} onRun={onRun} />
          <IconButton label={t("wb.quickPrompts.editLabel")} hint={edit.title} onClick={edit.onClick}>
            <PencilIcon size={14} />
          </IconButton>
        </>
      ) : (
        <Button look="add" isSmall icon={<PlusIcon size={12} />} {...edit}>
          {t("wb.quickPrompts.addLabel")}
        </Button>
      )}
      {isManaging && (
        <QuickPromptsManager initial={prompts} onSave={onSave} onClose={() => setIsManaging(false)} />
      )}
    </div>
  );
}

function PromptRow({ prompts, disabled, onRun }: Omit<QuickPromptsStripProps, "onSave">) {
  const { t } = useLocale();
  const row = useRef<HTMLDivElement>(null);
  const { hasBefore, hasAfter, measure } = useOverflow(row, prompts);

  // Counted from the start of the row, whichever side that is.
  const scroll = (direction: 1 | -1) => {
    const element = row.current;
    if (!element) return;
    // Moves by 70 percent of the visible width, so some prompts stay in view, but by no less than
    // 160 pixels. A width of 600 gives 420; a width of 200 would give 140 and is raised to 160.
    const distance = Math.max(160, element.clientWidth * 0.7) * direction;
    // In a right-to-left row, moving on from the start means scrolling towards negative values.
    element.scrollBy({ left: isRightToLeft(element) ? -distance : distance, behavior: "smooth" });
  };

  return (
    <div className={styles.window}>
      {hasBefore && (
        <IconButton
          isSmall
          className={joinClasses(styles.arrow, styles.before)}
          label={t("wb.quickPrompts.prevLabel")}
          hint={t("wb.quickPrompts.prevTitle")}
          onClick={() => scroll(-1)}
        >
          <ChevronRightIcon size={13} />
        </IconButton>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a list of buttons, not of form fields */}
      <div
        ref={row}
        role="group"
        aria-label={t("wb.quickPrompts.listLabel")}
        className={joinClasses(styles.row, hasBefore && styles.fadeStart, hasAfter && styles.fadeEnd)}
        // Disabled buttons take no focus, and the row could then not be scrolled with the keyboard.
        tabIndex={disabled ? 0 : undefined}
        onScroll={measure}
        onWheel={scrollSideways}
      >
        {prompts.map((text) => (
          <button
            key={text}
            type="button"
            className={styles.prompt}
            disabled={disabled}
            title={
              disabled
                ? t("wb.quickPrompts.selectProjectAndModelFirst")
                : t("wb.quickPrompts.startTaskWith", { text })
            }
            onClick={() => onRun(text)}
          >
            <OneLine kind="name">{text}</OneLine>
          </button>
        ))}
      </div>
      {hasAfter && (
        <IconButton
          isSmall
          className={joinClasses(styles.arrow, styles.after)}
          label={t("wb.quickPrompts.nextLabel")}
          hint={t("wb.quickPrompts.nextTitle")}
          onClick={() => scroll(1)}
        >
          <ChevronRightIcon size={13} />
        </IconButton>
      )}
    </div>
  );
}

/** Whether the row goes on beyond its edges. */
function useOverflow(row: React.RefObject<HTMLElement | null>, prompts: readonly string[]) {
  const [edges, setEdges] = useState({ hasBefore: false, hasAfter: false });
  // Uses nothing but the ref and the state setter, which stay the same between renders, so the
  // observer can safely keep the function from an earlier render.
  const measure = () => {
    if (!row.current) return;
    const { scrollLeft, clientWidth, scrollWidth } = row.current;
    // In right-to-left rows scrollLeft runs from 0 downwards, so the absolute value is the
    // distance from the start in both directions.
    const start = Math.abs(scrollLeft);
    // Two pixels of tolerance absorb fractional scroll positions. With 1000 pixels of content in a
    // window of 400, a start of 599 reaches 999, which is not below 998, and counts as the end.
    const next = { hasBefore: start > 2, hasAfter: start + clientWidth < scrollWidth - 2 };
    // Returning the old object lets React skip the update, which matters because scrolling calls
    // this very often.
    setEdges((now) => (now.hasBefore === next.hasBefore && now.hasAfter === next.hasAfter ? now : next));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list has another width
  useEffect(() => {
    if (!row.current) return undefined;
    const observer = new ResizeObserver(measure);
    // Observing reports the size once straight away, which gives the first measurement. Later it
    // reports only changes of the row's own box, not of its content, so the effect runs again for
    // a new list.
    observer.observe(row.current);
    return () => observer.disconnect();
  }, [prompts]);
  return { ...edges, measure };
}

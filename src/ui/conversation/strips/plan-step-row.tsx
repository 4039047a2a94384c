/*
 * Draws one step of a plan: a mark that toggles it, its title, and the buttons to move or remove
 * it while the plan is editable. The row keeps nothing of the step itself. A toggle or a new title
 * goes up through onChange as a whole replacement step, and the parent puts it into the list. The
 * one local state is the title being typed in StepTitle, which is sent when the person presses
 * Enter or leaves the field.
 */
import { type KeyboardEvent, useState } from "react";
import type { PlanStep } from "../../../shared/threads/plan-steps.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { CheckIcon, TrashIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { caretToEnd } from "./caret-to-end.ts";
import { MoveButtons } from "./move-buttons.tsx";
import styles from "./plan-card.module.css";

export interface PlanStepRowProps {
  readonly step: PlanStep;
  readonly index: number;
  readonly total: number;
  readonly running: boolean;
  readonly isEditable: boolean;
  onChange(step: PlanStep): void;
  onMove(offset: 1 | -1): void;
  onRemove(): void;
}

const statusTexts = {
  done: "panel.plan.statusDone",
  in_progress: "panel.plan.statusInProgress",
  pending: "panel.plan.statusPending",
} as const;

export function PlanStepRow(props: PlanStepRowProps) {
  const { step, index, total, running, isEditable, onChange, onMove, onRemove } = props;
  const { t } = useLocale();
  const { status } = step;
  // A step in progress counts as not done here, so a press on the mark turns both it and a pending
  // step to "done". A done step goes back to "pending", not to "in_progress".
  const isDone = status === "done";
  return (
    <li className={joinClasses(styles.step, isDone && styles.done)}>
      <button
        type="button"
        className={joinClasses(
          styles.mark,
          isDone && styles.checked,
          status === "in_progress" && running && styles.working,
        )}
        aria-label={t(isDone ? "panel.plan.markPendingAria" : "panel.plan.markDoneAria")}
        title={isEditable ? t("panel.plan.toggleStatusTitle") : undefined}
        disabled={!isEditable}
        onClick={() => onChange({ ...step, status: isDone ? "pending" : "done" })}
      >
        {isDone && <CheckIcon size={11} />}
      </button>
      <StepTitle {...props} />
      {isEditable && (
        <span className={styles.edits}>
          <MoveButtons
            index={index}
            total={total}
            upLabel={t("panel.plan.moveUp")}
            downLabel={t("panel.plan.moveDown")}
            onMove={onMove}
          />
          <IconButton
            isSmall
            label={t("panel.plan.deleteStepAria")}
            hint={t("panel.plan.removeStepTitle")}
            onClick={onRemove}
          >
            <TrashIcon size={13} />
          </IconButton>
        </span>
      )}
      <span className="spoken">{t(statusTexts[status])}</span>
    </li>
  );
}

/**
 * Has three forms: a field while the title is being typed, plain text when the plan can't be
 * edited, and otherwise a button that opens the field.
 */
function StepTitle({ step, index, isEditable, onChange }: PlanStepRowProps) {
  const { t } = useLocale();
  const { title, detail } = step;
  // Undefined means that the field is closed. An empty string is an open field that the person has
  // emptied, so the two must not be mixed up.
  const [draft, setDraft] = useState<string>();

  if (isEditable && draft !== undefined) {
    const rename = () => {
      const next = draft.trim();
      setDraft(undefined);
      // A blank or unchanged title closes the field without an edit: "  " leaves the old title,
      // and so does typing the same one again. The spread keeps the status and the detail of the
      // step.
      if (next && next !== title) onChange({ ...step, title: next });
    };
    const onKeyDown = (event: KeyboardEvent) => {
      // Enter and Escape belong to the input method as long as it is composing.
      if (event.nativeEvent.isComposing) return;
      if (event.key === "Enter") rename();
      else if (event.key === "Escape") setDraft(undefined);
      else return;
      event.preventDefault();
      // Keys handled here must not reach key handlers further up as well; the others have returned
      // above and go their usual way.
      event.stopPropagation();
    };
    return (
      <input
        type="text"
        // biome-ignore lint/a11y/noAutofocus: the person has just pressed the title to change it
        autoFocus
        className={styles.field}
        value={draft}
        aria-label={t("panel.plan.stepAria", { n: index + 1 })}
        onFocus={caretToEnd}
        onChange={(event) => setDraft(event.currentTarget.value)}
        onBlur={rename}
        onKeyDown={onKeyDown}
      />
    );
  }

  const text = (
    <>
      <OneLine kind="name">{title}</OneLine>
      {detail && <span className={styles.hasDetail}>· {t("panel.fixes.plan.hasDetail")}</span>}
    </>
  );
  if (!isEditable) {
    return (
      <span className={styles.title} title={detail}>
        {text}
      </span>
    );
  }
  // The detail has no place in the row, which just marks that there is one, so its text goes into
  // the tooltip below the hint.
  const hint = t("panel.plan.clickToEditTitle");
  return (
    <button
      type="button"
      className={styles.title}
      title={detail ? `${hint}\n\n${detail}` : hint}
      onClick={() => setDraft(title)}
    >
      {text}
    </button>
  );
}

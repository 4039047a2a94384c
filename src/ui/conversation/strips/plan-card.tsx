/*
 * Shows a plan as a strip with its progress in the head and a list of steps that can be ticked,
 * renamed, moved, removed and added to while nothing runs and the plan isn't read-only. Each of
 * these edits builds a whole new list and goes through the one `change` of useEditedSteps, which
 * shows it at once and sends it to onUpdateSteps. The `steps` prop stays the source of truth: the
 * local copy counts only as long as it is pinned to the current prop. Carrying the plan out hands
 * over the steps as they are shown.
 */
import { useRef, useState } from "react";
import { flushSync } from "react-dom";
import { maxPlanSteps, normalizePlanSteps, type PlanStep } from "../../../shared/threads/plan-steps.ts";
import { Button } from "../../base/controls/button.tsx";
import { ChecklistIcon, PlayIcon, PlusIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./plan-card.module.css";
import { PlanStepRow } from "./plan-step-row.tsx";
import { Strip, StripHead } from "./strip.tsx";

export interface PlanCardProps {
  readonly steps: readonly PlanStep[];
  readonly running: boolean;
  readonly readOnly?: boolean;
  /** Returns whether the steps were stored; they then come back in `steps`. */
  readonly onUpdateSteps: (steps: readonly PlanStep[]) => Promise<boolean>;
  readonly onExecutePlan: (steps: readonly PlanStep[]) => Promise<unknown>;
}

/** The plan of a task, for the person to edit and to have carried out. */
export function PlanCard({ running, readOnly = false, onExecutePlan, ...props }: PlanCardProps) {
  const { t } = useLocale();
  const [steps, change] = useEditedSteps(props);
  const [isOpen, setIsOpen] = useState(true);
  const [isStarting, setIsStarting] = useState(false);
  const list = useRef<HTMLOListElement>(null);
  // The hooks stand above this return because React needs the same hooks in the same order on
  // every render, and a plan can become empty or be filled later.
  if (steps.length === 0) return null;

  const isEditable = !running && !readOnly;
  const done = steps.filter(({ status }) => status === "done").length;
  const isDone = done === steps.length;
  const current = steps.find(({ status }) => status === "in_progress");
  // With 2 of 5 steps done and none in progress, the summary itself reads "2/5", and the separate
  // count is left out so that it doesn't stand there twice.
  const progress = `${done}/${steps.length}`;

  const add = (title: string) => {
    // The new row must be in the DOM before the list is scrolled, or scrollHeight would still be
    // the old height. `change` sets its state before its first await, so flushSync renders the row
    // here and hands back the pending promise.
    const stored = flushSync(() => change([...steps, { title, status: "pending" }]));
    list.current?.scrollTo({ top: list.current.scrollHeight });
    return stored;
  };

  const execute = async () => {
    setIsStarting(true);
    try {
      await onExecutePlan(steps);
    } finally {
      // Also runs when the start fails, so that the button can be pressed again.
      setIsStarting(false);
    }
  };

  return (
    <Strip label={t("panel.plan.title")}>
      <StripHead
        icon={ChecklistIcon}
        isOpen={isOpen}
        onToggle={() => setIsOpen(!isOpen)}
        actions={
          isEditable &&
          !isDone && (
            <Button
              isSmall
              look="primary"
              icon={<PlayIcon size={12} />}
              title={t("panel.plan.executeTitle")}
              isBusy={isStarting}
              disabled={isStarting}
              onClick={execute}
            >
              {t(isStarting ? "panel.plan.starting" : "panel.plan.execute")}
            </Button>
          )
        }
      >
        <strong>{t("panel.plan.title")}</strong>
        <OneLine kind="name" className={styles.summary}>
          {isDone ? t("panel.plan.completed") : (current?.title ?? progress)}
        </OneLine>
        {(isDone || current) && <span className={styles.progress}>{progress}</span>}
      </StripHead>
      {isOpen && (
        <>
          <ol ref={list} className={styles.steps}>
            {steps.map((step, index) => (
              <PlanStepRow
                key={keyOf(steps, index)}
                step={step}
                index={index}
                total={steps.length}
                running={running}
                isEditable={isEditable}
                onChange={(next) => change(steps.with(index, next))}
                onMove={(offset) => change(moveArrayItem(steps, index, index + offset))}
                onRemove={() => change(steps.toSpliced(index, 1))}
              />
            ))}
          </ol>
          {isEditable && steps.length < maxPlanSteps && <NewStep onAdd={add} />}
        </>
      )}
    </Strip>
  );
}

/**
 * What the person edits shows at once. Until the thread comes back with it, the next edit must start from
 * it too, or it would undo the one before.
 */
function useEditedSteps({ steps, onUpdateSteps }: Pick<PlanCardProps, "steps" | "onUpdateSteps">) {
  // `before` is the prop array the edit belongs to, compared by identity. Once the prop is another
  // array and no edit is unanswered, the two no longer match and the prop shows again.
  const [edited, setEdited] = useState<{ before: typeof steps; steps: typeof steps }>();
  // A count and not a flag, because edits can overlap: after two quick ones it is 2, and the first
  // answer leaves 1, so the second is still protected.
  const [unanswered, setUnanswered] = useState(0);
  // The echo of an earlier edit must not take back a later one that is still on its way.
  if (edited && unanswered > 0 && edited.before !== steps) setEdited({ ...edited, before: steps });
  const change = async (next: readonly PlanStep[]) => {
    setEdited({ before: steps, steps: normalizePlanSteps(next) });
    setUnanswered((count) => count + 1);
    let isStored = false;
    try {
      isStored = await onUpdateSteps(next);
    } finally {
      setUnanswered((count) => count - 1);
      // An edit that was refused or failed is dropped at once, and the steps of the prop show
      // again.
      if (!isStored) setEdited(undefined);
    }
  };
  return [edited?.before === steps ? edited.steps : steps, change] as const;
}

/** A row that is moved stays the same, and keeps the focus. */
function keyOf(steps: readonly PlanStep[], index: number): string {
  // Equal titles are told apart by how many stand before them: A, B, A get "0 A", "0 B" and "1 A".
  // Moving B to the top leaves these keys as they are, while a new title makes a new key and so a
  // new row.
  const title = steps[index]?.title;
  return `${steps.slice(0, index).filter((step) => step.title === title).length} ${title}`;
}

function moveArrayItem<Item>(list: readonly Item[], from: number, to: number): readonly Item[] {
  const item = list[from];
  if (item === undefined || to < 0 || to >= list.length) return list;
  // `to` is the place in the finished list: moving A in [A, B, C] from 0 to 1 first leaves [B, C],
  // then gives [B, A, C]. A place outside the list has already returned it unchanged.
  return list.toSpliced(from, 1).toSpliced(to, 0, item);
}

function NewStep({ onAdd }: { onAdd(title: string): void }) {
  const { t } = useLocale();
  const [title, setTitle] = useState("");
  const add = () => {
    if (!title.trim()) return;
    setTitle("");
    onAdd(title.trim());
  };
  return (
    <div className={styles.newStep}>
      <input
        type="text"
        value={title}
        placeholder={t("panel.plan.addStepPlaceholder")}
        aria-label={t("panel.plan.addStepAria")}
        onChange={(event) => setTitle(event.currentTarget.value)}
        onKeyDown={(event) => {
          // An Enter that confirms a composition of an input method must not add a half-written
          // step.
          if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
          event.preventDefault();
          add();
        }}
      />
      <Button isSmall look="quiet" icon={<PlusIcon size={12} />} disabled={!title.trim()} onClick={add}>
        {t("panel.plan.add")}
      </Button>
    </div>
  );
}

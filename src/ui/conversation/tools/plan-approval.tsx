/*
 * Shows a proposed plan and asks whether to carry it out. The input is untyped, so title, plan
 * text and steps are each checked before they are drawn, and a part that doesn't fit is left out
 * or replaced. Both buttons share the choices passed in by the caller.
 */
import { isRecord } from "../../../shared/is-record.ts";
import { ChecklistIcon, CloseIcon, PlayIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { MarkdownView } from "../markdown/markdown-view.tsx";
import styles from "./approval-prompt.module.css";
import { ChoiceButton, type Choices } from "./choice-button.tsx";

/** The agent asks to carry out a plan. */
export function PlanApproval({ choices, input }: { readonly choices: Choices; readonly input: unknown }) {
  const { t } = useLocale();
  // Input that isn't a record becomes an empty object. All three values are then undefined, and
  // the prompt still appears with its default title and its buttons.
  const { title, plan, steps } = isRecord(input) ? input : {};
  // A blank text counts as missing, so "  " as the title gives the default. The trim is only for
  // the test; the text is shown untrimmed.
  const isText = (value: unknown): value is string => typeof value === "string" && value.trim() !== "";
  // Entries that aren't strings are dropped and the list numbers what remains: ["a", 3, "b"] shows
  // a as 1 and b as 2.
  const listed = (Array.isArray(steps) ? steps : []).filter((step) => typeof step === "string");
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div role="group" aria-label={t("panel.thread.plan.groupAria")} className={styles.prompt}>
      <p className={styles.heading}>
        <ChecklistIcon size={16} />
        <strong>{isText(title) ? title : t("panel.thread.plan.title")}</strong>
      </p>
      {isText(plan) && (
        <div className={joinClasses("selectable", styles.plan)}>
          <MarkdownView text={plan} />
        </div>
      )}
      {listed.length > 0 && (
        <ol className={joinClasses("selectable", styles.steps)}>
          {listed.map((step, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the steps of a proposed plan stay as they are
            <li key={index}>{step}</li>
          ))}
        </ol>
      )}
      <p className={styles.note}>{t("panel.thread.plan.note")}</p>
      <div className={styles.buttons}>
        <ChoiceButton
          choices={choices}
          answer="yes"
          look="primary"
          icon={<PlayIcon size={13} />}
          label={t("panel.thread.plan.implement")}
          answered={t("panel.thread.plan.started")}
          isBusyOnceAnswered
          hint={t("panel.thread.allowShortcutTitle")}
          hasKey
        />
        <ChoiceButton
          choices={choices}
          answer="no"
          icon={<CloseIcon size={13} />}
          label={t("panel.thread.plan.keepPlanning")}
          answered={t("panel.thread.plan.declined")}
        />
      </div>
    </div>
  );
}

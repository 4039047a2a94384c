/*
 * Asks the person to take over a step and then to say whether it is done. It shows the agent's
 * reason with fixed instructions below, and reports through the shared choices: yes lets the agent
 * go on, no says that the step couldn't be completed.
 */
import { CheckIcon, HandIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./approval-prompt.module.css";
import { ChoiceButton, type Choices } from "./choice-button.tsx";

/** The agent asks the person to do a step, such as a sign-in. */
export function TakeoverPrompt({ choices, reason }: { readonly choices: Choices; readonly reason: string }) {
  const { t } = useLocale();
  // An empty reason is replaced by a default sentence. Only the yes button has hasKey and the
  // shortcut hint; no has to be chosen on its own button.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div role="group" aria-label={t("panel.thread.takeoverGroupAria")} className={styles.prompt}>
      <p className={styles.heading}>
        <HandIcon size={16} />
        <span>
          <strong>{t("panel.thread.yourTurnDot")}</strong> {reason || t("panel.thread.takeoverDefaultReason")}
        </span>
      </p>
      <p className={styles.note}>{t("panel.thread.takeoverInstructions")}</p>
      <div className={styles.buttons}>
        <ChoiceButton
          choices={choices}
          answer="yes"
          look="primary"
          icon={<CheckIcon size={13} />}
          label={t("panel.thread.doneContinue")}
          answered={t("panel.thread.resuming")}
          isBusyOnceAnswered
          hint={t("panel.thread.continueShortcutTitle")}
          hasKey
        />
        <ChoiceButton
          choices={choices}
          answer="no"
          label={t("panel.thread.cannotComplete")}
          answered={t("panel.thread.reported")}
        />
      </div>
    </div>
  );
}

/*
 * Draws one answer of an approval prompt as a button. The buttons of a prompt share one `Choices`
 * object: a click calls its `choose`, and as soon as its `choice` is set, every button is disabled
 * and the chosen one changes its text.
 */
import type { ReactNode, Ref } from "react";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { platformKeyLabels } from "../../../shared/texts/key-labels.ts";
import { AnswerButton } from "../../base/controls/answer-button.tsx";
import type { ButtonProps } from "../../base/controls/button.tsx";
import styles from "./approval-prompt.module.css";

export type ApprovalChoice = "yes" | "no" | "always" | "mcp-tool" | "mcp-server";

/** What every prompt needs to show and to take its answer. */
export interface Choices {
  /**
   * Undefined as long as the prompt is open to an answer, and again after an answer that did not
   * settle it.
   */
  readonly choice: ApprovalChoice | undefined;
  /** The keys answer this prompt. */
  readonly isPrimary: boolean;
  readonly choose: (choice: ApprovalChoice) => void;
  /**
   * Attached only to the button whose answer is "yes", so a prompt should hold no more than one of
   * those.
   */
  readonly approveButton: Ref<HTMLButtonElement>;
}

export interface ChoiceButtonProps {
  readonly choices: Choices;
  readonly answer: ApprovalChoice;
  readonly look?: ButtonProps["look"];
  readonly icon?: ReactNode;
  readonly label: string;
  /** Once this answer was given. */
  readonly answered?: string;
  readonly isBusyOnceAnswered?: boolean;
  readonly hint?: string;
  /**
   * Asks for the key label, which still appears only on the primary prompt and before an answer.
   */
  readonly hasKey?: boolean;
  readonly className?: string | undefined;
}

export function ChoiceButton(props: ChoiceButtonProps) {
  const { choices, answer, label, answered = label, isBusyOnceAnswered = false, hint, hasKey } = props;
  const { choice, isPrimary, choose, approveButton } = choices;
  const isChosen = choice === answer;
  return (
    <AnswerButton
      ref={answer === "yes" ? approveButton : undefined}
      look={props.look ?? "plain"}
      icon={props.icon}
      className={props.className}
      title={hint}
      isBusy={isChosen && isBusyOnceAnswered}
      disabled={choice !== undefined}
      onClick={() => choose(answer)}
    >
      {isChosen ? answered : label}
      {hasKey && isPrimary && !choice && <kbd className={styles.key}>{approvalKey}</kbd>}
    </AnswerButton>
  );
}

/**
 * Defined below the component that uses it, which works because it is read only on rendering,
 * after the module has loaded.
 */
const approvalKey = platformKeyLabels("⌘↵", detectPlatform());

import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import type { Model } from "../../../shared/account/models.ts";
import type { AgentMode, EffortLevel } from "../../../shared/settings/preferences.ts";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/locale.tsx";
import { usePreference } from "../../base/preferences.ts";
import { modelOptions } from "../../base/task-options.ts";
import { approvalKeyArea } from "../approval-key.ts";
import styles from "./composer.module.css";
import { changeDraft, type DraftRequest, readDraft, removeSent, useDraft } from "./drafts.ts";
import { type Delivery, type MessageParts, messageParts } from "./message.ts";
import { ModePicker } from "./mode-picker.tsx";
import { ModelPicker } from "./model-picker.tsx";
import { RunActions } from "./run-actions.tsx";

export interface ComposerProps {
  /** Names the draft that is written here; a composer is made anew for each. */
  readonly draftKey: string;
  readonly models: readonly Model[];
  readonly modelId: string | undefined;
  onModelChange(id: string): void;
  readonly mode: AgentMode;
  onModeChange(mode: AgentMode): void;
  readonly effort: EffortLevel;
  onEffortChange(effort: EffortLevel): void;
  /** In US dollars; null without a cap. */
  readonly budget: number | null;
  onBudgetChange(budget: number | null): void;
  readonly running: boolean;
  readonly disabled?: boolean;
  readonly placeholder: string;
  /** The project's folder, whose files can be mentioned. */
  readonly root: string | undefined;
  /** Answers whether the message was accepted. What was refused stays in the composer. */
  onSubmit(text: string, parts: MessageParts, delivery: Delivery): Promise<boolean>;
  readonly onSubmitBackground?: (text: string, parts: MessageParts) => Promise<boolean>;
  onStop(): Promise<unknown>;
  readonly autoFocus?: boolean;
  readonly draft?: DraftRequest | undefined;
  readonly modelHint?: string | undefined;
  readonly layout?: "thread" | "home";
  /** Stands below the text box of the home layout. */
  readonly below?: ReactNode;
}

/** The message box of a task, and of the home screen for a new one. */
export function Composer(props: ComposerProps) {
  const { draftKey, running, disabled = false, models, modelId, layout = "thread" } = props;
  const { onSubmitBackground } = props;
  const { t } = useLocale();
  const { text, isSending } = useDraft(draftKey);
  const enterWhileRunning = usePreference("enterWhileRunning");
  const fullAccessLocked = usePreference("fullAccessLocked");
  const field = useRef<HTMLTextAreaElement>(null);

  useEffect(() => {
    if (props.autoFocus || document.activeElement === document.body) field.current?.focus();
  }, [props.autoFocus]);

  const submit = async (delivery: Delivery, isBackground = false) => {
    const sent = readDraft(draftKey);
    const prompt = sent.text.trim();
    if (!prompt || sent.isSending || disabled) return;
    const parts = messageParts(sent.items, []);
    changeDraft(draftKey, { isSending: true });
    try {
      const isAccepted =
        isBackground && onSubmitBackground
          ? await onSubmitBackground(prompt, parts)
          : await props.onSubmit(prompt, parts, delivery);
      if (isAccepted) removeSent(draftKey, sent);
    } finally {
      changeDraft(draftKey, { isSending: false });
    }
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.nativeEvent.isComposing || event.keyCode === 229) return;
    const hasCommand = event.metaKey || event.ctrlKey;
    if (event.shiftKey) {
      if (!hasCommand || running || !onSubmitBackground) return;
      event.preventDefault();
      void submit("send", true);
      return;
    }
    event.preventDefault();
    const isSteering = (enterWhileRunning === "steer") !== hasCommand;
    void submit(running ? (isSteering ? "steer" : "queue") : "send");
  };

  const pickers = (
    <>
      <ModelPicker
        models={modelOptions(models)}
        modelId={modelId}
        onModel={props.onModelChange}
        effort={props.effort}
        onEffort={props.onEffortChange}
      />
    </>
  );
  const modePicker = (
    <ModePicker value={props.mode} onChange={props.onModeChange} lockFull={fullAccessLocked} look="text" />
  );

  return (
    <div className={joinClasses(styles.composer, styles[layout])} {...approvalKeyArea}>
      <div className={styles.box}>
        <textarea
          ref={field}
          rows={1}
          className={styles.field}
          value={text}
          placeholder={props.placeholder}
          aria-label={t("panel.composer.messageAria")}
          disabled={disabled}
          onChange={(event) => changeDraft(draftKey, { text: event.currentTarget.value })}
          onKeyDown={onKeyDown}
        />
        <div className={styles.start}>{layout === "thread" && modePicker}</div>
        <div className={styles.end}>
          {layout === "thread" && pickers}
          <RunActions
            running={running}
            hasText={text.trim() !== ""}
            isSending={isSending}
            disabled={disabled}
            hasModel={modelId !== undefined}
            isComparing={false}
            onSubmit={submit}
            onSubmitBackground={onSubmitBackground && (() => submit("send", true))}
            onStop={props.onStop}
          />
        </div>
      </div>
      {layout === "home" && (
        <div className={styles.below}>
          <div className={styles.places}>{props.below}</div>
          <div className={styles.pickers}>
            {pickers}
            {modePicker}
          </div>
        </div>
      )}
      {props.modelHint && <p className={styles.hint}>{props.modelHint}</p>}
    </div>
  );
}

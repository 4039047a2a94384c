/*
 * Shows the message box, in a thread or home layout, and turns keys, pastes, drops, chosen files
 * and dictated speech into a draft and then into a submission. Text, items and the sending mark
 * are kept by the drafts module under draftKey, so the field shows what the draft holds and
 * handlers read it afresh when they run. Sending marks the draft, awaits a callback from the props
 * and ends with its answer. Model, mode, effort and budget belong to the parent: they are shown
 * here and changes are reported back.
 */
import {
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useId,
  useImperativeHandle,
  useMemo,
  useRef,
} from "react";
import type { Model } from "../../../shared/account/models.ts";
import type { AgentMode, EffortLevel } from "../../../shared/settings/preferences.ts";
import type { Delivery, MessageParts, ReturnedAttachments } from "../../../shared/threads/requests.ts";
import type { DropdownOption } from "../../base/controls/dropdown.tsx";
import { ColumnsIcon, LayersIcon, UploadIcon } from "../../base/controls/icons.tsx";
import { budgetOptions, modelOptions, noBudget } from "../../base/format/task-options.ts";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import { approvalKeyArea } from "../approval-key.ts";
import { AttachmentStrip } from "./attachment-strip.tsx";
import styles from "./composer.module.css";
import { insertDictation, sendDictation } from "./dictation/dictated-text.ts";
import { DictationButton } from "./dictation/dictation-button.tsx";
import {
  changeDraft,
  type DraftRequest,
  endSending,
  readDraft,
  startSending,
  takeRequest,
  useDraft,
} from "./drafts.ts";
import { MentionList, mentionRowId } from "./mention-list.tsx";
import { messageParts } from "./message.ts";
import { ModePicker } from "./mode-picker.tsx";
import { ModelPicker } from "./model-picker.tsx";
import { OptionPill } from "./option-pill.tsx";
import { PlusMenu } from "./plus-menu.tsx";
import { RunActions } from "./run-actions.tsx";
import { ScreenPermission } from "./screen-permission.tsx";
import { typeInto } from "./type-into.ts";
import { useAttachments } from "./use-attachments.ts";
import { useFileDrop } from "./use-file-drop.ts";
import { useMentions } from "./use-mentions.ts";

export interface ComposerProps {
  readonly ref?: Ref<ComposerHandle>;
  /** Identifies the draft that is edited here; the composer is remounted for each. */
  readonly draftKey: string;
  readonly models: readonly Model[];
  /**
   * Undefined when no model is chosen, which RunActions learns through hasModel.
   */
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
  /** Returns whether the message was accepted. What was refused stays in the composer. */
  onSubmit(text: string, parts: MessageParts, delivery: Delivery): Promise<boolean>;
  /**
   * Without it, Shift+Enter with Ctrl or Cmd is left to the text box, and RunActions gets no
   * background action.
   */
  readonly onSubmitBackground?: (text: string, parts: MessageParts) => Promise<boolean>;
  onStop(): Promise<unknown>;
  readonly autoFocus?: boolean;
  /**
   * Acted on only when takeRequest grants it, so that rendering again with the same request need
   * not repeat it.
   */
  readonly draft?: DraftRequest | undefined;
  /** Whether the task runs in a copy of its folder. */
  readonly worktree?: { readonly value: boolean; onChange(value: boolean): void };
  /** The models that are compared on the same task. */
  readonly race?: { readonly values: readonly string[]; onChange(ids: readonly string[]): void };
  readonly modelHint?: string | undefined;
  readonly layout?: "thread" | "home";
  /** Stands below the text box of the home layout. */
  readonly below?: ReactNode;
}

/** What the window can ask of the composer that it shows. */
export interface ComposerHandle {
  addFiles(files: readonly File[]): Promise<void>;
  captureRegion(): Promise<void>;
}

/** The message box of a task, and of the home screen for a new one. */
export function Composer(props: ComposerProps) {
  const { draftKey, root, running, disabled = false, layout = "thread", onSubmitBackground } = props;
  const { t } = useLocale();
  const { text, items, sending } = useDraft(draftKey);
  const enterWhileRunning = usePreference("enterWhileRunning");
  const voiceInput = usePreference("voiceInput");
  const voiceSend = usePreference("voiceSend");
  const composer = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const chooser = useRef<HTMLInputElement>(null);
  const listId = useId();
  const mentions = useMentions(field, root, text);
  const attachments = useAttachments({ draftKey, root, disabled, field });
  const { addFiles, captureRegion, notice } = attachments;
  const drop = useFileDrop(addFiles);
  // A gateway may offer hundreds, and the composer renders at each key.
  // biome-ignore lint/correctness/useExhaustiveDependencies: their hints are in the current language
  const models = useMemo(() => modelOptions(props.models), [props.models, t]);
  const comparedCount = props.race?.values.length ?? 0;
  // One chosen model is not yet a comparison: its pill is shown from one on, but the model picker
  // and the run actions change only from two.
  const isComparing = comparedCount >= 2;

  // Has no dependency list, so the handle is renewed after each render and the window calls the
  // current functions.
  useImperativeHandle(props.ref, () => ({ addFiles, captureRegion }));
  useFocusWhenShown(field, props.autoFocus);
  useDraftRequest(field, draftKey, props.draft, attachments.attachAgain);

  const submit = async (delivery: Delivery, isBackground = false) => {
    // Reads the draft at the moment of the call instead of using the rendered text. A second Enter
    // that comes before the next render thus finds the sending mark and stops below.
    const draft = readDraft(draftKey);
    const prompt = draft.text.trim();
    if (!prompt || draft.sending || disabled) return;
    // The parts are put together before the sending starts, from the same draft as the prompt, so
    // both describe one state of the message.
    const parts = messageParts(draft.items, mentions.mentionedIn(prompt));
    startSending(draftKey);
    mentions.close();
    // Stays false if the callback throws, so a failure ends the sending in the same way as a
    // refusal.
    let isAccepted = false;
    try {
      isAccepted =
        isBackground && onSubmitBackground
          ? await onSubmitBackground(prompt, parts)
          : await props.onSubmit(prompt, parts, delivery);
    } finally {
      // Runs after a failure too. Without it the draft would stay marked as sending, and each
      // later submit would return early.
      endSending(draftKey, isAccepted);
    }
    if (isAccepted) attachments.clearNotice();
    // The send button lies inside the composer, so after a click on it the field gets the focus
    // back; a focus outside the composer is left alone.
    if (!isElsewhere(composer.current)) field.current?.focus();
  };

  const insertSpoken = (spoken: string) => insertDictation(field, draftKey, spoken);
  // Sends the speech by itself, without the attachments and mentions of the draft. If it is
  // refused, or another message is just being sent, the words go into the field instead of being
  // lost.
  const sendSpoken = async (spoken: string) => {
    const isAccepted = await sendDictation(draftKey, () =>
      props.onSubmit(spoken, messageParts([], []), "send"),
    );
    if (!isAccepted) insertSpoken(spoken);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // Enter ends the composition of a word in some languages; it must not send half a message.
    if (event.nativeEvent.isComposing || event.keyCode === 229) return;
    // The mention list gets the key first, so an Enter that it takes does not also send the
    // message.
    if (mentions.takeKey(event) || event.key !== "Enter") return;
    const hasCommand = event.metaKey || event.ctrlKey;
    if (event.shiftKey) {
      // Plain Shift+Enter returns before preventDefault, which leaves the line break to the text
      // box. With Ctrl or Cmd it sends to the background, but only while nothing is running.
      if (!hasCommand || running || !onSubmitBackground) return;
      event.preventDefault();
      void submit("send", true);
      return;
    }
    event.preventDefault();
    // Ctrl or Cmd turns the preference around. With "steer" set, plain Enter gives true !== false,
    // so it steers, and Ctrl+Enter gives true !== true, so it queues. With another setting, plain
    // Enter queues and Ctrl+Enter steers. When nothing runs, both simply send.
    const isSteering = (enterWhileRunning === "steer") !== hasCommand;
    void submit(running ? (isSteering ? "steer" : "queue") : "send");
  };

  // Made once here and placed by the layout: in the bar of a thread, or below the box on the home
  // screen.
  const pickers = <Pickers {...props} options={models} comparing={isComparing ? comparedCount : undefined} />;
  const mode = <ComposerMode {...props} />;

  return (
    <div
      ref={composer}
      className={joinClasses(styles.composer, styles[layout])}
      {...approvalKeyArea}
      {...drop.handlers}
    >
      <div className={styles.box}>
        {drop.isOver && !disabled && (
          <div className={styles.drop}>
            <UploadIcon size={16} />
            {t("panel.composer.dropHint")}
          </div>
        )}
        <AttachmentStrip items={items} files={mentions.mentionedIn(text)} onRemove={attachments.remove} />
        {mentions.isOpen && <MentionList id={listId} mentions={mentions} />}
        <textarea
          ref={field}
          rows={1}
          // The placeholder, and a text without letters, run in the direction of the interface.
          dir={/\p{L}/u.test(text) ? "auto" : undefined}
          className={styles.field}
          value={text}
          placeholder={props.placeholder}
          disabled={disabled}
          aria-label={t("panel.composer.messageAria")}
          aria-autocomplete="list"
          aria-controls={mentions.isOpen ? listId : undefined}
          aria-activedescendant={
            mentions.isOpen && mentions.options.length > 0 ? mentionRowId(listId, mentions.active) : undefined
          }
          onChange={({ currentTarget }) => {
            // The field is controlled, so a keystroke lasts only because it is written to the
            // draft, from which the value is rendered.
            changeDraft(draftKey, { text: currentTarget.value });
            mentions.detect(currentTarget);
          }}
          onClick={({ currentTarget }) => mentions.detect(currentTarget)}
          onBlur={({ currentTarget }) => document.activeElement !== currentTarget && mentions.close()}
          onPaste={(event) => {
            // Pasted text is left to the browser. As soon as the clipboard holds a file, its
            // default is stopped and only the files are taken.
            if (event.clipboardData.files.length === 0) return;
            event.preventDefault();
            void addFiles([...event.clipboardData.files]);
          }}
          onKeyDown={onKeyDown}
        />
        <div className={styles.notes}>
          {attachments.needsScreenPermission && (
            <ScreenPermission onClose={attachments.closeScreenPermission} />
          )}
          {notice && (
            <p role="status" className={styles.notice}>
              {notice}
            </p>
          )}
        </div>
        <div className={styles.bar}>
          <div className={styles.start}>
            <ComposerPlus
              {...props}
              options={models}
              onAttach={() => chooser.current?.click()}
              onCaptureRegion={captureRegion}
              onMention={mentions.canMention ? mentions.start : undefined}
            />
            {layout === "thread" && mode}
            <Pills {...props} />
            <input
              ref={chooser}
              type="file"
              multiple
              hidden
              onChange={({ currentTarget }) => {
                // The files are copied into an array first, because emptying the input below also
                // empties its list.
                void addFiles([...(currentTarget.files ?? [])]);
                // The same file can then be chosen again.
                currentTarget.value = "";
                // Choosing a file moves the focus away from the text; this lets the person type on
                // at once.
                field.current?.focus();
              }}
            />
          </div>
          <div className={styles.end}>
            {layout === "thread" && pickers}
            {voiceInput && <DictationButton disabled={disabled} onText={insertSpoken} />}
            <RunActions
              running={running}
              hasText={text.trim() !== ""}
              hasAttachments={items.length > 0}
              isSending={sending !== undefined}
              disabled={disabled}
              hasModel={props.modelId !== undefined}
              isComparing={isComparing}
              onSubmit={submit}
              onSubmitBackground={onSubmitBackground && (() => submit("send", true))}
              onSpoken={voiceSend ? sendSpoken : undefined}
              onStop={props.onStop}
            />
          </div>
        </div>
      </div>
      {layout === "home" && (
        <div className={styles.below}>
          <div className={styles.places}>{props.below}</div>
          <div className={styles.pickers}>
            {pickers}
            {mode}
          </div>
        </div>
      )}
      {props.modelHint && <p className={styles.hint}>{props.modelHint}</p>}
    </div>
  );
}

/**
 * The formatted models, handed down so that the picker and the plus menu share the one memoized
 * list.
 */
interface ModelChoice {
  readonly options: readonly DropdownOption[];
}

function Pickers(props: ComposerProps & ModelChoice & { readonly comparing: number | undefined }) {
  return (
    <ModelPicker
      models={props.options}
      modelId={props.modelId}
      onModel={props.onModelChange}
      effort={props.effort}
      onEffort={props.onEffortChange}
      comparing={props.comparing}
    />
  );
}

/**
 * Reads the lock for full access itself, so no parent has to pass it along.
 */
function ComposerMode({ mode, onModeChange }: ComposerProps) {
  const lockFull = usePreference("fullAccessLocked");
  return <ModePicker value={mode} onChange={onModeChange} lockFull={lockFull} look="text" />;
}

/**
 * Taken from the props of PlusMenu, so that a change of these callbacks there shows up here as a
 * type error.
 */
type PlusActions = Pick<React.ComponentProps<typeof PlusMenu>, "onAttach" | "onCaptureRegion" | "onMention">;

/**
 * Translates between the props of the composer and those of the plus menu; the model options for
 * comparing are joined with the limit from the preferences.
 */
function ComposerPlus({
  budget,
  onBudgetChange,
  layout,
  worktree,
  race,
  options,
  ...props
}: ComposerProps & ModelChoice & PlusActions) {
  const maxRaceModels = usePreference("maxRaceModels");
  return (
    <PlusMenu
      disabled={props.disabled ?? false}
      onAttach={props.onAttach}
      onCaptureRegion={props.onCaptureRegion}
      onMention={props.onMention}
      budget={{
        value: budget === null ? noBudget : String(budget),
        // Lazy: only the open menu reads them, and formatting the first amount of a currency is slow.
        get options() {
          return budgetOptions(budget);
        },
        // The menu knows only strings: a null budget is shown as noBudget and comes back as null,
        // while "5" comes back as the number 5.
        onChange: (value) => onBudgetChange(value === noBudget ? null : Number(value)),
      }}
      // The home screen offers the copy where it asks for the place.
      worktree={layout === "home" ? undefined : worktree}
      compare={race && { ...race, options, max: maxRaceModels }}
    />
  );
}

/**
 * Shows a pill for each of the two settings that is on, and its button turns that setting off; for
 * the comparison this means an empty list. A compared model that is not among the known models
 * appears in the hint by its id.
 */
function Pills({ layout, worktree, race, models }: ComposerProps) {
  const { t } = useLocale();
  const compared = race?.values ?? [];
  return (
    <>
      {layout !== "home" && worktree?.value && (
        <OptionPill
          icon={<LayersIcon size={13} />}
          text={t("panel.composer.worktreePill")}
          hint={t("panel.composer.worktreeHint")}
          offLabel={t("panel.composer.disableWorktreeAria")}
          onOff={() => worktree.onChange(false)}
        />
      )}
      {compared.length > 0 && (
        <OptionPill
          icon={<ColumnsIcon size={13} />}
          text={t("panel.composer.comparePill", { count: compared.length })}
          hint={compared.map((id) => models.find((model) => model.id === id)?.name ?? id).join(", ")}
          offLabel={t("panel.composer.disableCompareAria")}
          onOff={() => race?.onChange([])}
        />
      )}
    </>
  );
}

type Field = React.RefObject<HTMLTextAreaElement | null>;

/** The person may have moved on to something else, which then keeps the focus. */
function isElsewhere(composer: HTMLElement | null): boolean {
  const { activeElement } = document;
  // The body, or nothing, is the active element when no control has the focus. With null as the
  // composer, each focused control counts as elsewhere, which useFocusWhenShown relies on.
  return activeElement !== null && activeElement !== document.body && !composer?.contains(activeElement);
}

/**
 * Without autoFocus the field takes the focus only if no control has it, so showing the composer
 * does not interrupt typing in another place.
 */
function useFocusWhenShown(field: Field, autoFocus = false): void {
  useEffect(() => {
    if (autoFocus || !isElsewhere(null)) field.current?.focus();
  }, [field, autoFocus]);
}

/** Puts a text that the window asks for into the field, where undo can take it back. */
function useDraftRequest(
  field: Field,
  draftKey: string,
  request: DraftRequest | undefined,
  attachAgain: (attachments: ReturnedAttachments) => void,
): void {
  useEffect(() => {
    const element = field.current;
    // The order matters: takeRequest comes last, so a request is not used up while there is no
    // field to put its text into.
    if (!request || !element || !takeRequest(request)) return;
    // Attachments need no place in the text, so they are handed over at once, outside the
    // microtask.
    if (request.attachments) attachAgain(request.attachments);
    // During an effect, React would first put the old text back, after which undo gives a mixture of both.
    queueMicrotask(() => {
      // Read inside the microtask, so that a change made to the draft since the effect ran is
      // taken into account.
      const { text: before } = readDraft(draftKey);
      // An addition starts on a new line unless the draft is empty or ends in white space. To "Fix
      // it", adding "Add tests" inserts a line break and the words at position 6; after "Fix it "
      // no break is put in.
      const gap = before === "" || /\s$/.test(before) ? "" : "\n";
      const text = request.isAddition ? `${gap}${request.text}` : request.text;
      // Without isAddition the range runs from 0 to the end, so the whole draft is replaced.
      const start = request.isAddition ? before.length : 0;
      if (typeInto(element, start, before.length, text)) return;
      // Reached when typeInto reports that it could not do it. The draft is then set directly: an
      // addition keeps all the old text, a replacement keeps none, since start is 0.
      changeDraft(draftKey, { text: before.slice(0, start) + text });
    });
  }, [field, draftKey, request, attachAgain]);
}

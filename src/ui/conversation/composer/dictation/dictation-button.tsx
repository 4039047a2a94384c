/*
 * Draws the button that records speech and hands the resulting text to onText. One dictation
 * object per mounted button holds the state: pointer, key and popup events call its methods, and
 * the name and face of the button follow the phase that comes back through its store. During a
 * recording, a timer and a key listener on the window also refresh the meter or cancel.
 */
import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { translate } from "../../../../shared/texts/translate.ts";
import { MicIcon, StopIcon, WaveformIcon } from "../../../base/controls/icons.tsx";
import { lazyView } from "../../../base/controls/lazy-view.tsx";
import { Spinner } from "../../../base/controls/spinner.tsx";
import { joinClasses } from "../../../base/join-classes.ts";
import { useLocale } from "../../../base/state/locale.tsx";
import { useStore } from "../../../base/state/store.ts";
import styles from "./dictation.module.css";
import { createDictation, type Dictation, type DictationState } from "./dictation.ts";
import { DictationPopup } from "./dictation-popup.tsx";

const DownloadConsent = lazyView(async () => (await import("./download-consent.tsx")).DownloadConsent);
/**
 * Milliseconds between two looks at the meter, and so roughly how long a recording can outlast its
 * button.
 */
const meterMs = 120;

type Variant = "icon" | "voice";

export interface DictationButtonProps {
  /** "voice" stands in the place of the send button. */
  readonly variant?: Variant;
  readonly disabled: boolean;
  onText(text: string): void;
  /** Shown in place of the button, but never while the person's speech would be lost with it. */
  readonly replacement?: ReactNode;
}

export function DictationButton({ variant = "icon", disabled, onText, replacement }: DictationButtonProps) {
  // The result is not needed: the call makes the button render again in a new language, since
  // nameOf uses translate directly.
  useLocale();
  const button = useRef<HTMLButtonElement>(null);
  const dictation = useDictation(onText);
  const state = useStore(dictation.store, (whole) => whole);
  const { phase, message } = state;
  const isWaiting = phase === "starting" || phase === "transcribing";
  const isRecording = phase === "recording";
  useWhileRecording(dictation, button, isRecording);
  const name = nameOf(state, variant);

  return (
    <div className={styles.place}>
      {replacement && !isWaiting && !isRecording ? (
        replacement
      ) : (
        <button
          ref={button}
          type="button"
          className={joinClasses(styles.button, styles[variant], isRecording && styles.recording)}
          style={{ "--level": state.level } as CSSProperties}
          aria-label={name}
          title={name}
          aria-pressed={isRecording}
          disabled={disabled}
          // A button that is really disabled loses the focus, and the next key would not reach it.
          aria-disabled={isWaiting || undefined}
          onPointerDown={(event) => {
            if (event.button !== 0 || disabled) return;
            // With the pointer captured, its release reaches this button even if it was moved off
            // it in the meantime.
            event.currentTarget.setPointerCapture(event.pointerId);
            dictation.press();
          }}
          onPointerUp={dictation.release}
          onKeyDown={(event) => {
            if (event.key !== " " && event.key !== "Enter") return;
            // Stops the click that the browser makes from Space or Enter. It would have a detail
            // of 0 and press a second time through onClick.
            event.preventDefault();
            // A key that is held down repeats; only its first event counts as a press.
            if (!event.repeat) dictation.press();
          }}
          // Assistive technology clicks without a pointer.
          onClick={(event) => event.detail === 0 && dictation.press()}
        >
          <Face state={state} variant={variant} />
        </button>
      )}
      {message && <DictationPopup key={message} message={message} onClose={dictation.closeMessage} />}
      {state.isAskingConsent && (
        <DownloadConsent onAccept={dictation.acceptDownload} onCancel={dictation.declineDownload} />
      )}
    </div>
  );
}

function useDictation(onText: (text: string) => void): Dictation {
  // The dictation outlives many renders, while onText may be a new function at each. The ref lets
  // a late transcript reach the newest one.
  const latestOnText = useRef(onText);
  useLayoutEffect(() => {
    latestOnText.current = onText;
  });
  // The initializer of useState runs at mounting only, so rendering again does not replace a
  // dictation that is under way.
  const [dictation] = useState(() =>
    createDictation({
      orvane: window.orvane,
      // The recorder is loaded when a recording is first started, not along with the button.
      startRecording: async (onLimit) => (await import("./recorder.ts")).startMicRecording(onLimit),
      onText: (text) => latestOnText.current(text),
    }),
  );
  // Returns cancel as the cleanup, so leaving the screen ends the dictation.
  useEffect(() => dictation.cancel, [dictation]);
  return dictation;
}

/** Runs the meter, and closes the microphone on Escape and when the button can no longer be seen or pressed. */
function useWhileRecording(
  dictation: Dictation,
  button: RefObject<HTMLButtonElement | null>,
  isRecording: boolean,
): void {
  useEffect(() => {
    if (!isRecording) return undefined;
    const meter = setInterval(() => {
      // False when the page is hidden, the button is disabled or invisible, or no button is
      // mounted any more; the recording is then cancelled.
      const isUsable =
        !document.hidden &&
        button.current?.checkVisibility({ visibilityProperty: true }) &&
        !button.current.disabled;
      if (isUsable) dictation.refreshMeter();
      else dictation.cancel();
    }, meterMs);
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      event.preventDefault();
      event.stopImmediatePropagation();
      dictation.cancel();
    };
    // Listens in the capture phase, so Escape ends the recording before handlers further inside,
    // such as that of an open popover, can see it.
    window.addEventListener("keydown", onKeyDown, true);
    return () => {
      clearInterval(meter);
      window.removeEventListener("keydown", onKeyDown, true);
    };
  }, [dictation, button, isRecording]);
}

/**
 * An idle and a starting button share the ordinary title, which depends on the variant.
 */
function nameOf({ phase, percent }: DictationState, variant: Variant): string {
  if (phase === "recording") return translate("panel.dictation.recordingTitle");
  if (phase === "transcribing") return translate("panel.dictation.transcribing");
  if (phase === "downloading") return translate("panel.dictation.downloading", { percent });
  return translate(variant === "voice" ? "panel.dictation.voiceTitle" : "panel.dictation.title");
}

function Face({ state, variant }: { readonly state: DictationState; readonly variant: Variant }) {
  const { phase, percent, elapsedSeconds } = state;
  if (phase === "starting" || phase === "transcribing") return <Spinner size={13} />;
  if (phase === "downloading") return <span className={styles.figure}>{percent}%</span>;
  if (phase === "idle") return variant === "voice" ? <WaveformIcon size={16} /> : <MicIcon size={16} />;
  // Only a recording gets this far. Seconds are padded to two digits: 65 seconds are shown as
  // 1:05.
  return (
    <>
      {variant === "voice" ? <StopIcon size={14} /> : <MicIcon size={16} />}
      <span className={styles.figure}>
        {Math.floor(elapsedSeconds / 60)}:{String(elapsedSeconds % 60).padStart(2, "0")}
      </span>
    </>
  );
}

/*
 * Runs one dictation as a small state machine: a press checks the model, asks for the microphone
 * and records, and the next press or the end of a long one sends the recording off and hands over
 * the text. A missing model leads to a question for consent and then to a download instead. The
 * phase and message are in a store for the interface to read, while the open recorder is kept
 * privately in `recording`. Because nearly every step waits, each compares `attempt` with the
 * value it began with before it goes on.
 */
import type { Orvane } from "../../../../bridge/orvane.ts";
import { errorMessage } from "../../../../shared/errors.ts";
import { currentLocale } from "../../../../shared/texts/translate.ts";
import { getPreferences } from "../../../base/state/preferences.ts";
import { createStore } from "../../../base/state/store.ts";
import type { Recorder } from "./recorder.ts";

const pushToTalkMs = 500;
const downloadPollMs = 400;

/**
 * The keys are error codes from the bridge and from the recorder; the values are the ends of text
 * keys. A code that isn't listed here is shown as "failed".
 */
const errorMessages = {
  mic_denied: "micDenied",
  no_microphone: "noMicrophone",
  mic_in_use: "micInUse",
  too_short: "tooShort",
  too_long: "tooLong",
  download_failed: "downloadFailed",
  checksum: "checksum",
  engine_unavailable: "engineUnavailable",
  busy: "busy",
} as const;

/** The last part of a text's key. */
export type DictationMessage =
  | (typeof errorMessages)[keyof typeof errorMessages]
  | "failed"
  | "nothingHeard"
  | "modelReady"
  | "downloadCancelled";

export interface DictationState {
  readonly phase: "idle" | "starting" | "recording" | "transcribing" | "downloading";
  readonly message?: DictationMessage | undefined;
  /**
   * Set while the phase stays "idle", so a press during the question checks the model again.
   */
  readonly isAskingConsent?: boolean;
  readonly percent: number;
  readonly elapsedSeconds: number;
  readonly level: number;
}

export interface DictationParts {
  readonly orvane: Pick<Orvane, Extract<keyof Orvane, `dictation${string}`>>;
  startRecording(onLimit: () => void): Promise<Recorder>;
  onText(text: string): void;
}

export type Dictation = ReturnType<typeof createDictation>;

/** What one dictation button does. */
export function createDictation({ orvane, startRecording, onText }: DictationParts) {
  const store = createStore<DictationState>({ phase: "idle", percent: 0, elapsedSeconds: 0, level: 0 });
  let recording: { readonly recorder: Recorder; readonly startedAt: number } | undefined;
  /** Counts starts and cancellations. A step goes on after a wait only if there has been none meanwhile. */
  let attempt = 0;

  const end = (message?: DictationMessage) => store.set({ phase: "idle", message });

  const start = async () => {
    // No wait lies between this and the call of `download` or the setting of `recording`, beyond
    // those checked below, so `own` stands for this start alone.
    const own = ++attempt;
    store.set({ message: undefined });
    try {
      // The model comes before the microphone: nobody is asked for access while there is nothing
      // to transcribe with.
      const { state } = await orvane.dictationStatus(getPreferences().dictationModel);
      if (own !== attempt) return;
      // Awaited here, so that a download that rejects ends in the `catch` below.
      if (state === "downloading") return await download();
      if (state !== "ready") return store.set({ isAskingConsent: true });
      store.set({ phase: "starting" });
      const access = await orvane.dictationRequestMic();
      if (own !== attempt) return;
      if (!access.ok || access.mic === "denied" || access.mic === "restricted") return end("micDenied");
      const recorder = await startRecording(() => void finish());
      // `cancel` could not close this recorder, since it wasn't in `recording` yet, so a
      // microphone that opens too late has to be closed here.
      if (own !== attempt) return recorder.cancel();
      recording = { recorder, startedAt: performance.now() };
      store.set({ phase: "recording", elapsedSeconds: 0, level: 0 });
    } catch (error) {
      if (own === attempt) end(messageOf(errorMessage(error)));
    }
  };

  const finish = async () => {
    // Taken over without counting up: finishing belongs to the same attempt as the start, and a
    // cancellation during the transcription still drops the text.
    const own = attempt;
    const recorder = recording?.recorder;
    if (!recorder) return;
    // Cleared before the first wait, so that a second call, say from the time limit just after a
    // press, finds no recorder and returns.
    recording = undefined;
    store.set({ phase: "transcribing" });
    const { dictationModel, dictationLanguage } = getPreferences();
    const language = dictationLanguage === "auto" ? "auto" : currentLocale();
    try {
      // `recorder.finish()` runs before the call goes out, so the microphone is closed during the
      // transcription.
      const answer = await orvane.dictationTranscribe(recorder.finish(), dictationModel, language);
      if (own !== attempt) return;
      if (!answer.ok) return end(messageOf(answer.error));
      // The phase is back to "idle" before `onText` runs, so the receiver finds a finished
      // dictation.
      end(answer.text ? undefined : "nothingHeard");
      if (answer.text) onText(answer.text);
    } catch (error) {
      console.error(error);
      if (own === attempt) end("failed");
    }
  };

  /** Shows a download until it ends: a new one, or the one that another button has started. */
  const download = async () => {
    const own = attempt;
    const model = getPreferences().dictationModel;
    store.set({ phase: "downloading", percent: 0, isAskingConsent: false });
    const readStatus = async () => {
      const status = await orvane.dictationStatus(model);
      // With 50 of 200 bytes received this gives 25.
      const percent = Math.round((status.receivedBytes / status.totalBytes) * 100);
      if (status.state === "downloading") store.set({ percent });
      return status;
    };
    // Keeps the percentage moving while the download call is pending. `finally` stops it on
    // failure too.
    const poll = setInterval(() => void readStatus(), downloadPollMs);
    let status = await orvane.dictationDownload(model).finally(() => clearInterval(poll));
    // The call can answer while the state is still "downloading"; from then on this loop follows
    // it until the state changes or the attempt is over.
    while (status.state === "downloading" && own === attempt) {
      await new Promise((resolve) => setTimeout(resolve, downloadPollMs));
      status = await readStatus();
    }
    if (own !== attempt) return;
    // An end that is neither ready nor an error counts as cancelled. This is how the cancellation
    // in `press` gets its message.
    if (status.state === "ready") end("modelReady");
    else end(status.error ? messageOf(status.error) : "downloadCancelled");
  };

  return {
    store,

    // While "starting" or "transcribing" a press does nothing.
    press(): void {
      const { phase } = store.get();
      if (phase === "idle") void start();
      else if (phase === "recording") void finish();
      else if (phase === "downloading") void orvane.dictationCancelDownload();
    },

    /** After a long press this ends the recording; after a click the next press does. */
    release(): void {
      // Measured from the moment the recording began, not from the press, so time spent opening
      // the microphone doesn't count. Exactly 500 ms leaves it running.
      if (recording && performance.now() - recording.startedAt > pushToTalkMs) void finish();
    },

    /** Closes the microphone and drops whatever is under way. A download goes on in the main process. */
    cancel(): void {
      attempt++;
      recording?.recorder.cancel();
      recording = undefined;
      store.set({ phase: "idle" });
    },

    // Nothing in here calls this on a timer; the time and level in the store are as fresh as the
    // caller's last call.
    refreshMeter(): void {
      if (!recording) return;
      const elapsedSeconds = Math.floor((performance.now() - recording.startedAt) / 1000);
      store.set({ elapsedSeconds, level: recording.recorder.level() });
    },

    // Doesn't go through `start`, so it needs a `catch` of its own.
    acceptDownload: (): Promise<void> => download().catch(() => end("downloadFailed")),
    declineDownload: () => store.set({ isAskingConsent: false }),
    closeMessage: () => store.set({ message: undefined }),
  };
}

/**
 * `Object.hasOwn` keeps a code such as "constructor" from finding an inherited property.
 */
const messageOf = (code: string): DictationMessage =>
  Object.hasOwn(errorMessages, code) ? errorMessages[code as keyof typeof errorMessages] : "failed";
